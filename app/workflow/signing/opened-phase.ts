import { perStore } from '../../ground/state';
import { keepDraft } from './draft';
import type { OpenPhase } from './open-phase';

/** The phase that is open in the store, from its opening to its signature. */
export const openPhase = perStore<OpenPhase | null>(() => null);

/** Enters something in the open phase: it is kept on this device, and shown. */
export function enter(entered: Partial<OpenPhase>) {
  if (!openPhase.value) return;
  const open = { ...openPhase.value, ...entered };
  keepDraft(open);
  openPhase.value = open;
}

/** Keeps what has been entered so far. */
export const autoSaveWorkflow = () => enter({});
