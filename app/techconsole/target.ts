import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { _resetSysModal, showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';

/** This choice in the console's target list means the whole company. */
export const ALL_STORES = 'ALL';

/** The choice in the console's target list: a store, `ALL`, or empty. */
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
