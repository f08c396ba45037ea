import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { _resetSysModal, showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';

/** The whole company as the target of a tool. */
export const ALL_STORES = 'ALL';

/** What the tools of the console work on: a store, `ALL`, or nothing yet. */
export const chosenTarget = () => element<HTMLSelectElement>('tech-global-target')?.value ?? '';

/** The store that is chosen, where it is one; else it asks for one. */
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
