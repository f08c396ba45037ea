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
  // The kitchen display begins below the notice.
  document.body.style.setProperty('--release', `${element('release-notice')!.offsetHeight}px`);
}

/**
 * Resolves once the page can reload without losing unsaved input, an open dialog or a save in progress, or once the
 * reload is no longer wanted. Work that the user has abandoned for hours does not count. Until then, a small notice
 * announces the new version. Callers download a new version only afterwards, since this page still needs its own files.
 */
export async function untilReloadIsSafe(isWanted = () => true) {
  while (isInUse() && isWanted()) {
    showReleaseNotice(true);
    await pause(CHECK_INTERVAL);
  }
  showReleaseNotice(false);
}

/**
 * Resolves once a page that has lost its local database can reload. It can still save directly on the server, so the
 * user may first log in, or finish a dialog that needs the server, such as an order. A kitchen display reloads at once,
 * since it would only show old orders.
 */
export async function untilServerWorkIsDone() {
  const isLoggingIn = () => !auth.currentUser && isDisplayed('login-card');
  const isOrdering = () => topLayer() && isServerNeeded() && !isDisplayed('kds');
  while ((isLoggingIn() || isOrdering()) && isAnythingUnsaved()) await pause(CHECK_INTERVAL);
}
