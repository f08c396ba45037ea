import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { _resetSysModal, showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';

/** The whole company as the target of a tool. */
export const ALL_STORES = 'ALL';

/** The target of the console's tools: a store, `ALL`, or empty. */
export const chosenTarget = () => element<HTMLSelectElement>('tech-global-target')?.value ?? '';

/** Returns the chosen store, or asks the user to choose one. */
export async function chosenStore(): Promise<string | null> {
  const target = chosenTarget();
  if (target && target !== ALL_STORES) return target;
  _resetSysModal();
  const missing = spoken(
    html`⚠️ Seleziona un singolo locale dalla tendina 'GLOBAL TARGET' in alto.`,
    html`⚠️ Choose a single store from the 'Target' list at the top.`,
  );
  await showCustomAlert(missing, spoken('Nessun Locale', 'No Store'));
  operations.openTechPanel();
  return null;
}

export const closePanel = () => element('haccp-tech-panel')?.remove();
