import { follow } from '../ground/listeners';
import { operations } from '../ground/operations';
import { openStore, perStore, state } from '../ground/state';
import { storeConfig } from './store-record';

/** What staff confirm when they complete a phase. */
export interface ChecklistItem {
  text: string;
  /** `standard` is a question; the other types ask for readings of equipment. */
  type: string;
}

/** The items of each phase, by phase key. */
export type Checklists = Record<string, ChecklistItem[]>;

/** The open store's checklists, and whether they have been read: before that nothing may be saved over them. */
export const checklists = perStore<Checklists>(() => ({}));
export const checklistsRead = perStore(() => false);

const PHASES_OF_A_VEHICLE = ['INIZIO_CORSA', 'SOSTA', 'DESTINAZIONE', 'FINE_CORSA'];
const PHASES_OF_A_SITE = ['APERTURA', 'TURNO', 'CHIUSURA'];

/** Follows the checklists of the open store. One that has none works with empty ones. */
export function followChecklists() {
  const store = openStore();
  if (!store) return;
  checklistsRead.value = false;
  follow('unsubscribeChecklist', storeConfig<Checklists>(store, 'checklist'), (snapshot) => {
    checklists.value = snapshot.data() ?? emptyChecklists();
    checklistsRead.value = true;
    operations.renderChecklistAdmin();
  });
}

const emptyChecklists = (): Checklists => {
  const phases = state.CURRENT_LOCALE_TYPE === 'mobile' ? PHASES_OF_A_VEHICLE : PHASES_OF_A_SITE;
  return Object.fromEntries(phases.map((phase) => [phase, []]));
};
