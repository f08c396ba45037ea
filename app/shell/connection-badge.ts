import { onAuthStateChanged } from 'firebase/auth';
import { waitForPendingWrites } from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { isServerLost, isServerThere } from '../ground/connection';
import { db } from '../ground/database';
import { isDeviceFull, untilDeviceIsFull } from '../ground/full-device';
import { element, show } from '../ground/page';
import { pendingSince } from '../ground/pending-writes';
import { clearMarkOnceSent } from '../ground/writing';
import { spoken, text } from './dictionary';
import { processOfflinePhotoQueue, sendLeftPhotos } from './offline-photos';
import { drawWithTapGuard } from './stray-taps';

/** How long to wait after the sign-in, or once the network is back, before sending photos, in ms. */
const STABLE_TIME = 3000;

/** How often unsent photos are retried, and pending writes are checked, in ms. */
const RETRY_INTERVAL = 60_000;

/**
 * How long the server may be silent, or a write be pending, before the connection badge appears, in ms. On a weak
 * network an answer often takes a moment.
 */
const BADGE_DELAY = 5000;

let stableTimer: ReturnType<typeof setTimeout>;
let badgeTimer: ReturnType<typeof setTimeout> | undefined;

function onceStable(send: () => void) {
  clearTimeout(stableTimer);
  stableTimer = setTimeout(send, STABLE_TIME);
}

/**
 * Shows the connection badge while the server is silent or writes are pending, even with a network. Otherwise, users
 * may put the device away before their data is sent.
 */
export function showBadgeIfSilent() {
  if (isServerLost || pendingSince()) badgeTimer ??= setTimeout(showBadge, BADGE_DELAY);
  else if (badgeTimer) {
    cancelBadgeTimer();
    if (navigator.onLine) showBadge(false);
  }
}

function cancelBadgeTimer() {
  clearTimeout(badgeTimer);
  badgeTimer = undefined;
}

/** Whether the screen or dialog on top can save only with a network. */
export function isServerNeeded() {
  const places = [...document.querySelectorAll<HTMLElement>('[data-needs-server]')];
  // Dialogs come after the screens in the HTML, so the last visible element is on top.
  return places.filter((place) => place.checkVisibility()).at(-1)?.dataset.needsServer === 'true';
}

function updateBadgeText(badge: HTMLElement) {
  if (badge.classList.contains('hidden')) return;
  const words = badgeText();
  if (badge.textContent !== words) badge.textContent = words;
}

/** Some screens can save only with a network. There, the badge must not promise to send changes later. */
function badgeText() {
  if (isDeviceFull())
    return spoken(
      "⚠️ MEMORIA PIENA - Questo dispositivo lavora solo finché c'è rete. Libera spazio, poi riapri la pagina.",
      '⚠️ STORAGE FULL - This device only works as long as there is a network. Free some space, then open the page again.',
    );
  if (isServerThere())
    return spoken(
      '⚠️ DATI NON ANCORA INVIATI - Sono solo su questo dispositivo e partono da soli. Non chiudere la pagina! Se il messaggio resta, avvisa il responsabile.',
      '⚠️ DATA NOT SENT YET - It is only on this device and will be sent by itself. Do not close the page! If this message stays, tell the manager.',
    );
  if (isServerNeeded())
    return spoken(
      '⚠️ SEI OFFLINE - Quello che inserisci qui potrà essere salvato solo quando torna la rete.',
      '⚠️ YOU ARE OFFLINE - What you enter here can only be saved when the network is back.',
    );
  return text('badge_offline');
}

const TAPPABLE = 'a, article, button, input, label, li, select, summary, textarea';

/**
 * Shows or hides the badge that warns of a lost connection or a full device. This moves the page, and moved elements
 * ignore taps for a moment: otherwise, a waiter could order the wrong dish.
 */
function showBadge(isLost = true) {
  const draw = () => {
    show('offline-badge', isLost || isDeviceFull());
    updateBadgeText(element('offline-badge')!);
    reserveBadgeHeight();
  };
  drawWithTapGuard(document.body, draw, TAPPABLE);
}

/** Full-screen views, such as the till and the chat, begin below the "offline" badge, however high it is. */
const reserveBadgeHeight = () =>
  document.body.style.setProperty('--badge', `${element('offline-badge')!.offsetHeight}px`);

/** Shows the badge while there is no network, and sends the queued photos when the network is back. */
export function watchConnection() {
  const badge = element('offline-badge')!;
  new ResizeObserver(reserveBadgeHeight).observe(badge);
  // Screens and dialogs are shown and hidden by a class, so watch that attribute.
  const screens = {
    subtree: true,
    attributes: true,
    attributeFilter: ['class', 'lang', 'data-needs-server'],
  };
  new MutationObserver(() => updateBadgeText(badge)).observe(document.documentElement, screens);

  // A page that starts offline receives no `offline` event.
  show('offline-badge', !navigator.onLine);
  untilDeviceIsFull.then(() => showBadge());
  addEventListener('offline', () => {
    clearTimeout(stableTimer);
    showBadge();
    console.info('📵 Nessuna connessione! Modalità Offline attivata. Le foto andranno in coda.');
  });
  addEventListener('online', () => {
    cancelBadgeTimer();
    showBadge(false);
    console.info('🌐 Connessione ripristinata.');
    onceStable(processOfflinePhotoQueue);
  });

  setInterval(() => {
    sendLeftPhotos();
    // If the server has meanwhile answered the last writes of a closed tab, stop counting them as pending.
    if (pendingSince() && isServerThere()) clearMarkOnceSent();
  }, RETRY_INTERVAL);

  // After the sign-in, send pending records first, and then queued photos: a photo's address can only be stored in a
  // record that is on the server.
  const stop = onAuthStateChanged(auth, (account) => {
    if (!account) return;
    onceStable(() => waitForPendingWrites(db).then(sendLeftPhotos, console.warn));
    stop();
  });
}
