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
import { drawUnderFingers } from './stray-taps';

/** How long a connection must hold before photos are put on it. */
const SETTLING = 3000;

/** So often photos that a weak network did not carry are tried again, and what seems to wait here is looked at. */
const AGAIN = 60_000;

/** So long a server may say nothing before that is worth a word: on a weak network it often takes a moment. */
const WORTH_A_WORD = 5000;

let settling: ReturnType<typeof setTimeout>;
let silence: ReturnType<typeof setTimeout> | undefined;

function onceSettled(send: () => void) {
  clearTimeout(settling);
  settling = setTimeout(send, SETTLING);
}

/**
 * Says so too when there is a network and nothing comes through it, or the server answers and takes nothing, as with a full
 * disk: what is saved then waits on this device all the same, and whoever believes that it has left may put the device away.
 */
export function tellOfSilence() {
  if (isServerLost || pendingSince()) silence ??= setTimeout(showBadge, WORTH_A_WORD);
  else if (silence) {
    forgetSilence();
    if (navigator.onLine) showBadge(false);
  }
}

function forgetSilence() {
  clearTimeout(silence);
  silence = undefined;
}

/** Whether something is changed on the server alone where somebody works. */
export function isServerNeeded() {
  const places = [...document.querySelectorAll<HTMLElement>('[data-needs-server]')];
  // What comes later in the page lies on top.
  return places.filter((place) => place.checkVisibility()).at(-1)?.dataset.needsServer === 'true';
}

function tellWhatWaits(badge: HTMLElement) {
  if (badge.classList.contains('hidden')) return;
  const words = whatWaits();
  if (badge.textContent !== words) badge.textContent = words;
}

/**
 * Where something is changed on the server alone, nothing waits on this device: whoever is told that it does would leave
 * the till with an order that nobody cooks.
 */
function whatWaits() {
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

/** All that a finger may be on its way to. */
const PRESSED = 'a, article, button, input, label, li, select, summary, textarea';

/**
 * The badge moves the page by a row of dishes: while a waiter walks through a weak network, his next tap would order the one
 * above. What stays where it is, as the button that sends an order, takes each tap.
 */
function showBadge(isLost = true) {
  const draw = () => {
    show('offline-badge', isLost || isDeviceFull());
    tellWhatWaits(element('offline-badge')!);
    makeRoom();
  };
  drawUnderFingers(document.body, draw, PRESSED);
}

/** A till or a chat that fills the screen begins below the badge, however many lines that takes. */
const makeRoom = () =>
  document.body.style.setProperty('--badge', `${element('offline-badge')!.offsetHeight}px`);

/** Says when the network is lost, and sends the waiting photos when it is back. */
export function watchConnection() {
  const badge = element('offline-badge')!;
  new ResizeObserver(makeRoom).observe(badge);
  // Screens and sheets come and go by a class.
  const screens = {
    subtree: true,
    attributes: true,
    attributeFilter: ['class', 'lang', 'data-needs-server'],
  };
  new MutationObserver(() => tellWhatWaits(badge)).observe(document.documentElement, screens);

  // A page that starts without a network hears of no loss.
  show('offline-badge', !navigator.onLine);
  untilDeviceIsFull.then(() => showBadge());
  addEventListener('offline', () => {
    clearTimeout(settling);
    showBadge();
    console.info('📵 Nessuna connessione! Modalità Offline attivata. Le foto andranno in coda.');
  });
  addEventListener('online', () => {
    forgetSilence();
    showBadge(false);
    console.info('🌐 Connessione ripristinata.');
    onceSettled(processOfflinePhotoQueue);
  });

  setInterval(() => {
    sendLeftPhotos();
    // What another tab had saved may have left since that tab was closed.
    if (pendingSince() && isServerThere()) clearMarkOnceSent();
  }, AGAIN);

  // Photos of an earlier visit leave soon after the sign-in. The records which that visit has left go first: once they
  // have arrived, the server is there for sure.
  const stop = onAuthStateChanged(auth, (account) => {
    if (!account) return;
    onceSettled(() => waitForPendingWrites(db).then(sendLeftPhotos, console.warn));
    stop();
  });
}
