import { html } from 'lit-html';
import { element, isDisplayed, show, whenScreenChanges } from '../ground/page';
import { openStore, state } from '../ground/state';
import { _resetSysModal, showCustomConfirm } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { pressCross, topLayer } from '../shell/top-layer';
import { forgetTyped, isAnythingUnsaved } from '../shell/unsaved';
import { MANAGEMENT_VIEWS, setMode, showManagementView } from './screens';
import { wholePage } from './whole-page';

/** The browser's back button leads to the screen before, and from a store's first screen to the choice of stores. */

/** What stands before a store: the workspace menu of the head office, and the choice of stores. */
const CARDS = ['superadmin-menu-card', 'location-select-card'] as const;
type Card = (typeof CARDS)[number];

interface Screen {
  card?: Card;
  workspace?: string;
  mode?: string;
  view?: string;
}

/** The screens on the way to the one that is shown, and those that were left by going back. */
let way: Screen[] = [];
let here = 0;

/** A store may open with one screen and pass on to another: only where somebody comes to rest is a step. */
const REST = 250;

let leaveFor: Record<Card, () => void>;
let timer: ReturnType<typeof setTimeout>;

/** Connects the back button. The two functions leave a store for what stands before it. */
export function connectWayBack(leaving: typeof leaveFor) {
  leaveFor = leaving;
  // The steps of the page before a reload lead nowhere: the way begins anew, right here. To go back over them now could
  // end outside the application, and a device without a network would stay there.
  if (stepOfBrowser()) history.replaceState({ step: 0 }, '');
  addEventListener('popstate', browserMoved);
  element('btn-back')?.addEventListener('click', () => history.back());
  whenScreenChanges(() => {
    clearTimeout(timer);
    timer = setTimeout(noteScreen, shownScreen()?.card ? 0 : REST);
  });
  const opened = new MutationObserver(holdFirstScreen);
  wholePage.then(() => {
    opened.observe(document.body, { childList: true });
    for (const place of document.querySelectorAll('.overlay, .sidebar-cassa'))
      opened.observe(place, { attributeFilter: ['class'] });
  });
}

const stepOfBrowser = () => (history.state as { step?: number } | null)?.step ?? 0;

function shownScreen(): Screen | null {
  const card = CARDS.find(isDisplayed);
  if (card) return { card };
  const section = document.querySelector('.mode:not(.hidden)');
  if (!section?.checkVisibility()) return null;
  return {
    workspace: `${state.SUPERADMIN_MODE} ${state.SUPERADMIN_MODE === 'FULL' ? '' : openStore()}`,
    mode: section.id.slice('mode-'.length),
    view: MANAGEMENT_VIEWS.find(isDisplayed),
  };
}

/**
 * Whether the browser stands one step past the first screen. Behind that lies the way out of the application, where nobody
 * wants to go who closes a sheet.
 */
let isHeld = false;

function holdFirstScreen() {
  if (here > 0 || isHeld || !isAnythingToClose()) return;
  isHeld = true;
  way = way.slice(0, 1);
  history.pushState({ step: 1 }, '');
}

function leaveHold() {
  // The page itself has moved the browser.
  if (stepOfBrowser() > 0) return;
  if (closeWhatLiesOpen()) return history.forward();
  isHeld = false;
  history.back();
}

const isSame = (one: Screen | undefined, other: Screen | null) =>
  JSON.stringify(one) === JSON.stringify(other);

/** Adds the shown screen to the way. One that lies on it already is gone back to, so that the way stays short. */
function noteScreen() {
  const screen = shownScreen();
  if (screen && !isSame(way[here], screen)) goTo(screen);
  show('btn-back', here > 0);
}

function goTo(screen: Screen) {
  const known = way.findIndex((step) => isSame(step, screen));
  if (known >= 0) {
    history.go(known - here);
    here = known;
  } else if (way.length === 0) way = [screen];
  else {
    way = [...way.slice(0, ++here), screen];
    if (isHeld) history.replaceState({ step: here }, '');
    else history.pushState({ step: here }, '');
    isHeld = false;
  }
}

let isAsking = false;

/** Follows the browser to another step, or takes it back to where the page stays. */
async function browserMoved() {
  if (isHeld) return leaveHold();
  const step = stepOfBrowser();
  // The page itself has moved the browser.
  if (step === here) return;
  // A second press takes the question back that the first one has raised.
  if (isAsking) return _resetSysModal();
  isAsking = true;
  // From a screen that is not noted yet, the one before is the last that is.
  let wanted = isSame(way[here], shownScreen()) ? step : here;
  // Nobody is held up by screens that have closed behind them.
  while (way[wanted] && !isWithinReach(way[wanted]!)) wanted += Math.sign(step - here);
  const goes = !closeWhatLiesOpen() && way[wanted] !== undefined && (await mayLeaveFor(way[wanted]!));
  isAsking = false;
  if (goes) {
    here = wanted;
    open(way[here]!);
  }
  if (stepOfBrowser() !== here) history.go(here - stepOfBrowser());
}

/** Closes the sheet, the question, the keys or the menu that lies over the screen: that is what somebody wants to leave. */
function closeWhatLiesOpen() {
  const layer = topLayer();
  if (layer?.id !== 'sys-modal') pressCross(layer);
  // Without a button it says that work goes on.
  else if (isDisplayed('sys-btn-confirm')) _resetSysModal();
  if (layer) return true;
  if (!isMenuOpen()) return false;
  element('btn-menu')?.click();
  return true;
}

/** Of what waits for an answer, as the privacy text does, nobody gets rid by going back. */
function isAnythingToClose() {
  const layer = topLayer();
  if (!layer) return isMenuOpen();
  if (layer.id === 'sys-modal') return isDisplayed('sys-btn-confirm');
  return layer.querySelector('[data-cross]')?.checkVisibility() === true;
}

const isMenuOpen = () => element('btn-menu')?.ariaExpanded === 'true';

/**
 * A store that was left is entered through its door again, where its PIN is asked for. Inside it, a screen whose tab is
 * gone is no longer offered.
 */
const isWithinReach = ({ card, workspace, mode }: Screen) =>
  card !== undefined ||
  (workspace === shownScreen()?.workspace && !element(`tab-${mode}`)?.classList.contains('hidden'));

async function mayLeaveFor({ card }: Screen) {
  if (!card || !isAnythingUnsaved('store')) return true;
  const leaves = await showCustomConfirm(
    spoken(
      html`Hai scritto qualcosa che non è ancora salvato. Uscire lo stesso?`,
      html`You have typed something that is not saved yet. Leave anyway?`,
    ),
    spoken('Dati non salvati', 'Unsaved data'),
    '✏️',
    spoken('Esci', 'Leave'),
    spoken('Resta', 'Stay'),
  );
  if (leaves) forgetTyped();
  return leaves;
}

function open({ card, mode, view }: Screen) {
  if (card) return leaveFor[card]();
  if (mode !== shownScreen()?.mode) setMode(mode!);
  if (view && !isDisplayed(view)) showManagementView(view);
}
