import { element, isDisplayed, show } from '../ground/page';
import { auth } from '../ground/project';
import { pause } from '../ground/timeouts';
import { isSaving } from '../ground/writing';
import { isAnyButtonBusy } from './busy-button';
import { isServerNeeded } from './connection-badge';
import { topLayer } from './top-layer';
import { isAnythingUnsaved } from './unsaved';

const CHECK_INTERVAL = 500;

/** Unsaved work no longer prevents a reload once the user has not touched the page for this long, in ms. */
const ABANDONED_AFTER = 4 * 60 * 60_000;

let lastInputAt = Date.now();

function noteInput() {
  lastInputAt = Date.now();
}

for (const event of ['pointerdown', 'keydown']) addEventListener(event, noteInput, true);

const hasUnsavedWork = () => isAnythingUnsaved() || topLayer() !== undefined || isAnyButtonBusy();

/**
 * Whether a reload has to wait. An open kitchen display always prevents it: the reloaded page would ask for the store,
 * and nobody would notice the next order.
 */
const isInUse = () =>
  isSaving() || isDisplayed('kds') || (hasUnsavedWork() && Date.now() - lastInputAt < ABANDONED_AFTER);

function showReleaseNotice(isReady: boolean) {
  show('release-notice', isReady);
  // The kitchen display must begin below this notice about a new release.
  document.body.style.setProperty('--release', `${element('release-notice')!.offsetHeight}px`);
}

/**
 * Resolves once the user's work no longer prevents a reload, or once the reload is no longer wanted. Download a new
 * version only afterwards: until then, this page needs its old files.
 */
export async function untilReloadIsSafe(isWanted = () => true) {
  while (isInUse() && isWanted()) {
    showReleaseNotice(true);
    await pause(CHECK_INTERVAL);
  }
  showReleaseNotice(false);
}

/**
 * Resolves once the user has finished the login, or other work that can still be saved on the server. For a page that
 * has lost its local database.
 */
export async function untilServerWorkIsDone() {
  const isLoggingIn = () => !auth.currentUser && isDisplayed('login-card');
  // A kitchen display must reload at once: without its local database, it would only show old orders.
  const isOrdering = () => topLayer() && isServerNeeded() && !isDisplayed('kds');
  while ((isLoggingIn() || isOrdering()) && isAnythingUnsaved()) await pause(CHECK_INTERVAL);
}
