import { perStore } from '../../ground/state';
import { saveDraft } from './draft';
import type { OpenPhase } from './open-phase';

/** The phase that is open in the store, from its opening to its signature. */
export const openPhase = perStore<OpenPhase | null>(() => null);

/** Changes the open phase, saves its draft and redraws it. Does nothing while the phase is being signed. */
export function changeOpenPhase(entered: Partial<OpenPhase>) {
  if (!openPhase.value || openPhase.value.isBeingSigned) return;
  const open = { ...openPhase.value, ...entered };
  saveDraft(open);
  openPhase.value = open;
}

/** Locks a phase while its signature is being saved, and unlocks it if that fails. */
export function setPhaseLocked({ record }: OpenPhase, isBeingSigned: boolean) {
  if (openPhase.value?.record === record) openPhase.value = { ...openPhase.value, isBeingSigned };
}

/** Saves the draft of the open phase, and redraws it. */
export const autoSaveWorkflow = () => changeOpenPhase({});
