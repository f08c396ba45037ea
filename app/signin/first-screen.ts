// These styles are needed at once: the list of stores appears before the rest of the application has loaded.
import './store-picker.css';
import { completePage, wholePage } from '../frame/deferred-drawing';
import { element, hide, isDisplayed } from '../ground/page';
import { isTechnicianAccount } from '../ground/project';
import { linguaAttuale } from '../shell/dictionary';

const SIGNED_IN = 'zelu_signed_in';
const PICTURE = 'zelu_first_screen';

/** The last state of the first screen, which `first-screen.js` shows until the application has loaded. */
interface Picture {
  /** The account to which the picture belongs: no other user sees it. */
  account: string;
  card: string;
  /** For each button that depends on the user's role: whether it is hidden. */
  hidden: [id: string, isHidden: boolean][];
  language: string;
  texts: [key: string, text: string][];
  /** The stores to choose from, as markup. */
  list?: string;
}

/** Remembers for the next start which screen appears first: that of the signed-in user, or the sign-in card. */
export function rememberSignIn(account: string | undefined) {
  if (account) localStorage.setItem(SIGNED_IN, account);
  else localStorage.removeItem(SIGNED_IN);
  if (storedPicture()?.account !== account) forgetPicture();
  document.documentElement.classList.toggle('starting', Boolean(account));
  if (!account) takePictureDown();
}

const storedPicture = (): Picture | null => JSON.parse(localStorage.getItem(PICTURE) ?? 'null');

/** Removes the empty frame once the page has something to show. */
export function endStart() {
  document.documentElement.classList.remove('starting');
  const list = element('location-buttons-list')!;
  // If the user's role has changed, another screen is open now: remove the saved list of the stores to choose from.
  if (isPicture(list) && !isDisplayed('location-select-card')) clearPicture(list);
  repeatPress();
}

/**
 * Deletes the saved copy of the first screen. Until a new copy is saved, the page starts with an empty frame, or with
 * the sign-in card if nobody is signed in.
 */
export const forgetPicture = () => localStorage.removeItem(PICTURE);

/**
 * Replaces the saved picture of the first screen with the sign-in card. Buttons that were pressed in the picture are
 * forgotten, or they would act for the next user.
 */
export function takePictureDown() {
  document.documentElement.classList.remove('starting');
  hide('app', 'location-select-card', 'superadmin-menu-card');
  document.querySelectorAll<HTMLElement>('[data-pressed]').forEach(clearPress);
  const list = element('location-buttons-list')!;
  if (isPicture(list)) clearPicture(list);
}

function clearPress(button: HTMLElement) {
  delete button.dataset.pressed;
  button.ariaBusy = null;
}

function clearPicture(list: HTMLElement) {
  list.replaceChildren();
  delete list.dataset.picture;
}

/** Buttons of the first screen that only some roles have. */
const ROLE_BUTTONS = ['btn-back-sa-list', 'sa-card-full'];

/** Saves a copy of the first screen, without the state of the rooms. The next start shows this copy at once. */
export function keepPicture(card: 'location-select-card' | 'superadmin-menu-card') {
  const account = localStorage.getItem(SIGNED_IN);
  if (!account || isTechnicianAccount()) return;
  const list = element('location-buttons-list')!.cloneNode(true) as HTMLElement;
  for (const state of list.querySelectorAll('.store .chip')) state.remove();
  for (const group of list.querySelectorAll('details')) group.open = false;
  // The page's own texts are Italian, so only those of another language have to be stored.
  const marked =
    linguaAttuale === 'it' ? [] : [...element(card)!.querySelectorAll<HTMLElement>('[data-i18n]')];
  const picture: Picture = {
    account,
    card,
    hidden: ROLE_BUTTONS.map((id) => [id, element(id)!.classList.contains('hidden')]),
    language: linguaAttuale,
    texts: marked.map(({ dataset, textContent }) => [dataset.i18n!, textContent]),
    ...(card === 'location-select-card' && { list: list.innerHTML.replace(/<!--.*?-->/gs, '') }),
  };
  localStorage.setItem(PICTURE, JSON.stringify(picture));
}

/** Whether the list still shows the saved copy of the first screen, and not the current stores. */
export const isPicture = (list: HTMLElement) => 'picture' in list.dataset;

/**
 * Replaces the saved copy of the list of stores by the real list. Groups that the user has opened stay open, and a
 * store that the user has already pressed is pressed again.
 */
export function replacePicture(list: HTMLElement, draw: () => void) {
  if (!isPicture(list)) return draw();
  const headings = () =>
    [...list.querySelectorAll('details')].map((group) => [headingOf(group), group] as const);
  const open = headings().flatMap(([heading, { open }]) => (open ? heading : []));
  pressedStore = nameOf(list.querySelector('[data-pressed]')) ?? pressedStore;
  clearPicture(list);
  draw();
  for (const [heading, group] of headings()) group.open ||= open.includes(heading);
  repeatPress();
}

/** The heading of a group of stores, without the number of stores, which may have changed. */
const headingOf = (group: HTMLElement) =>
  group.querySelector('summary > :not(.chip, [aria-hidden])')?.textContent ?? '';

/** Name of the store that the user pressed in the saved copy of the first screen, before the real list was ready. */
let pressedStore: string | undefined;

/** Identifies a store by its name, since its position may have changed. */
const nameOf = (button: Element | null | undefined) =>
  button ? (button.ariaLabel ?? button.querySelector('strong')?.textContent ?? undefined) : undefined;

/**
 * Repeats the user's click on the saved copy of the first screen, which the page shows while it loads. Waits until the
 * whole page is drawn.
 */
async function repeatPress() {
  const isStarting = document.documentElement.classList.contains('starting');
  const waiting = document.querySelector<HTMLElement>('[data-pressed]');
  const list = element('location-buttons-list')!;
  if (isStarting || isPicture(list) || !(waiting || pressedStore)) return;
  const name = pressedStore;
  pressedStore = undefined;
  completePage();
  await wholePage;
  if (waiting) clearPress(waiting);
  const button = waiting ?? [...list.querySelectorAll('button')].find((button) => nameOf(button) === name);
  // The user may have lost access to the store meanwhile.
  if (button?.checkVisibility()) button.click();
}
