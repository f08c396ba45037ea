import { show } from '../ground/page';
import { pause } from '../ground/silence';
import { isSaving } from '../ground/writing';
import { isButtonWorking } from './busy-button';
import { topLayer } from './top-layer';
import { isAnythingUnsaved } from './unsaved';

const NEXT_LOOK = 500;

const isInUse = () => isAnythingUnsaved() || topLayer() !== undefined || isSaving() || isButtonWorking();

/**
 * Ends once the page may start anew without taking anything from anybody: nothing is entered and not saved, no dialog is
 * open, no save is on its way. Until then a small notice says that a new version is ready. Nothing of it is fetched before,
 * since this page still needs the files of its own release.
 */
export async function untilNobodyLoses(isWanted = () => true) {
  while (isInUse() && isWanted()) {
    show('release-notice');
    await pause(NEXT_LOOK);
  }
  show('release-notice', false);
}
