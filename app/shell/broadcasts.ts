import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { followServer } from '../ground/listeners';
import { broadcast } from './broadcast-record';
import { reasonOf, showCustomAlert, whileBusy } from './dialogs';
import { richText, text } from './dictionary';
import { untilReloadIsSafe } from './safe-reload';
import { downloadNewestRelease } from './versions';

/** Whether the page is about to reload. If so, it ignores broadcasts, since the reloaded page receives them again. */
let isReloading = false;

/** Identifies the technician's request to reload that this page is carrying out. `undefined` if there is none. */
let requestedTag: string | undefined;

/** Listens to the technician's broadcasts: a message to all users, or a request to reload the page. */
export function checkSystemConfig() {
  const email = auth.currentUser?.email;
  if (!email) return;

  followServer(broadcast(), async ({ appVersion, broadcastMessage }) => {
    if (isReloading) return;
    const wasRequested = requestedTag !== undefined;
    if (isNewTag(appVersion)) requestedTag = appVersion;
    if (requestedTag && !wasRequested) await updateAndReload();
    else if (broadcastMessage) showOnce(email, broadcastMessage);
  });
}

const TAG_KEY = 'app_version';

const rememberTag = (tag: string) => localStorage.setItem(TAG_KEY, tag);

/**
 * The technician's page calls this before it asks all pages to reload. It reloads by itself, so it ignores its own
 * request.
 */
export function ignoreBroadcasts(tag: string) {
  rememberTag(tag);
  isReloading = true;
}

export function resumeBroadcasts() {
  isReloading = false;
}

/**
 * Whether the technician has sent a new request to reload the page. Each request has its own text (`tag`). The first
 * one that a device receives does not count: the device only remembers it.
 */
function isNewTag(tag: string | undefined) {
  const known = localStorage.getItem(TAG_KEY);
  if (tag && known === null) rememberTag(tag);
  return Boolean(tag) && known !== null && tag !== known;
}

/** Without a network the page stays as it is. The listener fires again once the network is back. */
async function updateAndReload() {
  const title = text('js_agg_richiesto');
  await showCustomAlert(html`♻️ ${richText('js_agg_sistema_msg')}`, title, '🔄');
  await untilReloadIsSafe();
  isReloading = true;
  try {
    await whileBusy(downloadNewestRelease(), text('js_caricamento'), title, '🔄');
    rememberTag(requestedTag!);
    location.reload();
  } catch (error) {
    isReloading = false;
    requestedTag = undefined;
    await showCustomAlert(html`${reasonOf(error as Error)}`, title, '📵');
  }
}

/** Shows a message once to each user of this device. */
function showOnce(email: string, message: string) {
  const shownKey = `last_broadcast_${email}`;
  if (localStorage.getItem(shownKey) === message) return;
  localStorage.setItem(shownKey, message);
  showCustomAlert(
    html`📢 ${text('js_msg_sistema_alert')}<br /><br />${message}`,
    text('js_comunicazione'),
    'ℹ️',
  );
}
