import { html } from 'lit-html';
import { element, isDisplayed, show, whenScreenChanges } from '../ground/page';
import { openStore, state } from '../ground/state';
import { _resetSysModal, showCustomConfirm } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { pressCross, topLayer } from '../shell/top-layer';
import { forgetUnsaved, isAnythingUnsaved } from '../shell/unsaved';
import { wholePage } from './deferred-drawing';
import { MANAGEMENT_VIEWS, setMode, showManagementView } from './screens';

/** The browser's back button opens the previous screen, and closes dialogs. */

/** The screens on which users choose where to work: the workspace menu, and the choice of stores. */
const CARDS = ['superadmin-menu-card', 'location-select-card'] as const;
type Card = (typeof CARDS)[number];

interface Screen {
  card?: Card;
  workspace?: string;
  mode?: string;
  view?: string;
}

/** The history: the screens up to the current one, and those that the user has left by going back. */
let steps: Screen[] = [];
let position = 0;

/**
 * Delay before a screen of the work area is added to the history, in ms. A screen that is replaced sooner is not added.
 */
const SETTLE_TIME = 250;

let returnTo: Record<Card, () => void>;
let timer: ReturnType<typeof setTimeout>;

/**
 * Connects the back button. `leaving` has two functions: one returns to the workspace menu, the other to the choice of
 * stores.
 */
export function connectWayBack(leaving: typeof returnTo) {
  returnTo = leaving;
  // After a reload, the page does not know the earlier screens, so the history starts again here.
  if (browserStep()) history.replaceState({ step: 0 }, '');
  addEventListener('popstate', followBrowser);
  element('btn-back')?.addEventListener('click', () => history.back());
  whenScreenChanges(() => {
    clearTimeout(timer);
    timer = setTimeout(noteScreen, shownScreen()?.card ? 0 : SETTLE_TIME);
  });
  const opened = new MutationObserver(addExtraStep);
  wholePage.then(() => {
    opened.observe(document.body, { childList: true });
    for (const place of document.querySelectorAll('.overlay, .sidebar-cassa'))
      opened.observe(place, { attributeFilter: ['class'] });
  });
}

const browserStep = () => (history.state as { step?: number } | null)?.step ?? 0;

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
 * Whether the browser's history has an extra step after the first screen. Without it, the back button would leave the
 * application instead of closing a dialog.
 */
let hasExtraStep = false;

function addExtraStep() {
  if (position > 0 || hasExtraStep || !isAnythingToClose()) return;
  hasExtraStep = true;
  steps = steps.slice(0, 1);
  history.pushState({ step: 1 }, '');
}

function leaveExtraStep() {
  // The call of `history.forward()` below has caused this event, not the user.
  if (browserStep() > 0) return;
  if (closeWhatLiesOpen()) return history.forward();
  hasExtraStep = false;
  history.back();
}

const isSame = (one: Screen | undefined, other: Screen | null) =>
  JSON.stringify(one) === JSON.stringify(other);

/** Adds the current screen to the history or, if it is already there, moves to its position. */
function noteScreen() {
  const screen = shownScreen();
  if (screen && !isSame(steps[position], screen)) goTo(screen);
  show('btn-back', position > 0);
}

function goTo(screen: Screen) {
  const known = steps.findIndex((step) => isSame(step, screen));
  if (known >= 0) {
    history.go(known - position);
    position = known;
  } else if (steps.length === 0) steps = [screen];
  else {
    steps = [...steps.slice(0, ++position), screen];
    if (hasExtraStep) history.replaceState({ step: position }, '');
    else history.pushState({ step: position }, '');
    hasExtraStep = false;
  }
}

let isAsking = false;

/** Handles the browser's back and forward buttons. If the current screen stays, resets the browser's history to it. */
async function followBrowser() {
  if (hasExtraStep) return leaveExtraStep();
  const step = browserStep();
  // The page itself has caused this event, by changing the history.
  if (step === position) return;
  // A second press of the back button closes the question that the first one has opened.
  if (isAsking) return _resetSysModal();
  isAsking = true;
  // If the current screen has not been added to the history yet, return to the latest screen that has.
  let wanted = isSame(steps[position], shownScreen()) ? step : position;
  // Skip screens that are no longer available.
  while (steps[wanted] && !isWithinReach(steps[wanted]!)) wanted += Math.sign(step - position);
  const goes = !closeWhatLiesOpen() && steps[wanted] !== undefined && (await mayLeaveFor(steps[wanted]!));
  isAsking = false;
  if (goes) {
    position = wanted;
    open(steps[position]!);
  }
  if (browserStep() !== position) history.go(position - browserStep());
}

/** Closes the dialog or menu that covers the screen, if the user may close it. Returns `false` if there is none. */
function closeWhatLiesOpen() {
  const layer = topLayer();
  if (layer?.id !== 'sys-modal') pressCross(layer);
  // The dialog of `whileBusy` has no button, and cannot be closed.
  else if (isDisplayed('sys-btn-confirm')) _resetSysModal();
  if (layer) return true;
  if (!isMenuOpen()) return false;
  element('btn-menu')?.click();
  return true;
}

/**
 * Whether a dialog or menu is open that the back button can close. It cannot close a privacy text that the user has to
 * accept, for instance.
 */
function isAnythingToClose() {
  const layer = topLayer();
  if (!layer) return isMenuOpen();
  if (layer.id === 'sys-modal') return isDisplayed('sys-btn-confirm');
  return layer.querySelector('[data-cross]')?.checkVisibility() === true;
}

const isMenuOpen = () => element('btn-menu')?.ariaExpanded === 'true';

/**
 * Whether the user can return to a screen. The screens of a store that the user has left are excluded: the store may
 * ask for its PIN.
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
  if (leaves) forgetUnsaved();
  return leaves;
}

function open({ card, mode, view }: Screen) {
  if (card) return returnTo[card]();
  if (mode !== shownScreen()?.mode) setMode(mode!);
  if (view && !isDisplayed(view)) showManagementView(view);
}
