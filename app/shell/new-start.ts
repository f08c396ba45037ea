import { element, isDisplayed, show } from '../ground/page';
import { pause } from '../ground/silence';
import { isRecordLost, isSaving } from '../ground/writing';
import { isButtonWorking } from './busy-button';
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

const isBegun = () =>
  (isAnythingUnsaved() || topLayer() !== undefined || isButtonWorking()) && Date.now() - lastUse < FORGOTTEN;

/** Nobody touches a kitchen display for hours, and its next order has to be seen and heard. */
const isInUse = () => isSaving() || isDisplayed('kds') || isBegun();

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
 * The same where the page has lost what it keeps on the device. What was saved there is sent by the next page, and a kitchen display
 * would only show what was there before. An order can still be finished: it goes to the server at once. A record cannot, and whoever
 * has been told so has to enter it again.
 */
export async function untilNothingCanBeFinished() {
  while (isRecordLost ? isDisplayed('sys-modal') : isBegun() && !isDisplayed('kds')) await pause(NEXT_LOOK);
}
