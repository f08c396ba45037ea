import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { followServer } from '../ground/listeners';
import { broadcast } from './broadcast-record';
import { reasonOf, showCustomAlert, whileBusy } from './dialogs';
import { richText, text } from './dictionary';
import { untilNobodyLoses } from './new-start';
import { bringNewestRelease } from './versions';

/** Set while the page is on its way out: what is sent meanwhile is there again after the start. */
let leaving = false;

/** The latest call that this page follows as soon as nobody loses anything by it. */
let called: string | undefined;

/** Follows what the technician sends to everybody who is signed in: a message, or the call to start again. */
export function checkSystemConfig() {
  const email = auth.currentUser?.email;
  if (!email) return;

  followServer(broadcast(), async ({ appVersion, broadcastMessage }) => {
    if (leaving) return;
    const isCalledAlready = called !== undefined;
    if (isNewTag(appVersion)) called = appVersion;
    if (called && !isCalledAlready) await startAnew();
    else if (broadcastMessage) tellOnce(email, broadcastMessage);
  });
}

const TAG = 'app_version';

const rememberTag = (tag: string) => localStorage.setItem(TAG, tag);

/** The page that calls for a start with this tag starts again by itself, and needs no notice. */
export function leaveUnasked(tag: string) {
  rememberTag(tag);
  leaving = true;
}

export function stayAfterAll() {
  leaving = false;
}

/** The first tag that a device ever sees calls for nothing: its page is fresh. */
function isNewTag(tag: string | undefined) {
  const known = localStorage.getItem(TAG);
  if (tag && known === null) rememberTag(tag);
  return Boolean(tag) && known !== null && tag !== known;
}

/** Without a network everything stays as it is, and the call is heard again when the network is back. */
async function startAnew() {
  const title = text('js_agg_richiesto');
  await showCustomAlert(html`♻️ ${richText('js_agg_sistema_msg')}`, title, '🔄');
  await untilNobodyLoses();
  leaving = true;
  try {
    await whileBusy(bringNewestRelease(), text('js_caricamento'), title, '🔄');
    rememberTag(called!);
    location.reload();
  } catch (error) {
    leaving = false;
    called = undefined;
    await showCustomAlert(html`${reasonOf(error as Error)}`, title, '📵');
  }
}

/** Shows a message once to each user of this device. */
function tellOnce(email: string, message: string) {
  const told = `last_broadcast_${email}`;
  if (localStorage.getItem(told) === message) return;
  localStorage.setItem(told, message);
  showCustomAlert(
    html`📢 ${text('js_msg_sistema_alert')}<br /><br />${message}`,
    text('js_comunicazione'),
    'ℹ️',
  );
}
