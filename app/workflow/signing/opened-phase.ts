import { perStore } from '../../ground/state';
import { keepDraft } from './draft';
import type { OpenPhase } from './open-phase';

/** The phase that is open in the store, from its opening to its signature. */
export const openPhase = perStore<OpenPhase | null>(() => null);

/** Enters something in the open phase: it is kept on this device, and shown. What is being signed stays as it is. */
export function enter(entered: Partial<OpenPhase>) {
  if (!openPhase.value || openPhase.value.isBeingSigned) return;
  const open = { ...openPhase.value, ...entered };
  keepDraft(open);
  openPhase.value = open;
}

/** Holds a phase as it is while its signature is on its way, and frees it when that has failed. */
export function hold({ record }: OpenPhase, isBeingSigned: boolean) {
  if (openPhase.value?.record === record) openPhase.value = { ...openPhase.value, isBeingSigned };
}

/** Keeps what has been entered so far. */
export const autoSaveWorkflow = () => enter({});
