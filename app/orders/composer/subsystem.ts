import type { Subsystem } from '../../frame/subsystem';
import { exposeValues } from '../../ground/globals';
import { hide } from '../../ground/page';
import { whenStoreIsLeft } from '../../ground/state';
import {
  apriCompositorePiattoPOS,
  composer,
  composerSheet,
  confermaComponibilePOS,
  renderCompositorePiattoPOS,
  toggleOpzioneComponibilePOS,
} from './composer';

/** The dialog in which waiters enter a composed dish. */
export const composing = {
  sheets: [composerSheet],
  operations: { apriCompositorePiattoPOS },
  outside: { toggleOpzioneComponibilePOS, renderCompositorePiattoPOS, confermaComponibilePOS },
  ready() {
    exposeValues(composer);
    whenStoreIsLeft(() => hide(composerSheet.id));
  },
} satisfies Subsystem;
