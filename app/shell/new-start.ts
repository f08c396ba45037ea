import { element, isDisplayed, show } from '../ground/page';
import { pause } from '../ground/timeouts';
import { isSaving } from '../ground/writing';
import { isButtonWorking } from './busy-button';
import { isServerNeeded } from './connection-badge';
import { topLayer } from './top-layer';
import { isAnythingUnsaved } from './unsaved';

const NEXT_LOOK = 500;

/** What somebody has begun is forgotten once it has been left alone for so long. */
const FORGOTTEN = 4 * 60 * 60_000;

let lastUse = Date.now();

function noteUse() {
  lastUse = Date.now();
}

for (const event of ['pointerdown', 'keydown']) addEventListener(event, noteUse, true);

const isBegun = () => isAnythingUnsaved() || topLayer() !== undefined || isButtonWorking();

/** Nobody touches a kitchen display for hours, and its next order has to be seen and heard. */
const isInUse = () => isSaving() || isDisplayed('kds') || (isBegun() && Date.now() - lastUse < FORGOTTEN);

function tellOfRelease(isReady: boolean) {
  show('release-notice', isReady);
  // The kitchen display begins below it.
  document.body.style.setProperty('--release', `${element('release-notice')!.offsetHeight}px`);
}

/**
 * Ends once the page may start anew without taking anything from anybody: nothing is entered and not saved, no dialog is
 * open, no save is on its way. Until then a small notice says that a new version is ready. Nothing of it is fetched before,
 * since this page still needs the files of its own release.
 */
export async function untilNobodyLoses(isWanted = () => true) {
  while (isInUse() && isWanted()) {
    tellOfRelease(true);
    await pause(NEXT_LOOK);
  }
  tellOfRelease(false);
}

/**
 * The same where the page has lost what it keeps on the device: no record can be saved there any more. What goes to the server alone
 * can, and an order that was begun is finished first. A kitchen display would only go on showing what was there before.
 */
export async function untilNothingCanBeSaved() {
  while (topLayer() && isServerNeeded() && isAnythingUnsaved() && !isDisplayed('kds')) await pause(NEXT_LOOK);
}
