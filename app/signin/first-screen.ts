// The list of stores is seen before the rest of the application is there.
import './store-picker.css';
import { completePage, wholePage } from '../frame/whole-page';
import { element, hide, isDisplayed } from '../ground/page';
import { isTechnicianAccount } from '../ground/project';
import { linguaAttuale } from '../shell/dictionary';

const SIGNED_IN = 'zelu_signed_in';
const PICTURE = 'zelu_first_screen';

/** The first screen as it was left, which `first-screen.js` shows until the application is there. */
interface Picture {
  /** Whose it is. Nobody else on this device sees it. */
  account: string;
  card: string;
  /** Which buttons the role of the account lacks. */
  hidden: [id: string, isHidden: boolean][];
  language: string;
  texts: [key: string, text: string][];
  /** The stores to choose from, as markup. */
  list?: string;
}

/** Remembers what the next start of the page shows first: the screen of somebody signed in, or the sign-in card. */
export function rememberSignIn(account: string | undefined) {
  if (account) localStorage.setItem(SIGNED_IN, account);
  else localStorage.removeItem(SIGNED_IN);
  if (pictured()?.account !== account) forgetPicture();
  document.documentElement.classList.toggle('starting', Boolean(account));
  if (!account) takePictureDown();
}

const pictured = (): Picture | null => JSON.parse(localStorage.getItem(PICTURE) ?? 'null');

/** Takes the empty frame away, once there is something to see, or to say. */
export function endStart() {
  document.documentElement.classList.remove('starting');
  const list = element('location-buttons-list')!;
  // Who has another role since then begins elsewhere.
  if (isPicture(list) && !isDisplayed('location-select-card')) clear(list);
  pressAgain();
}

/** The next start shows an empty frame, unless a first screen is kept until then. */
export const forgetPicture = () => localStorage.removeItem(PICTURE);

/**
 * Leaves the page to the sign-in card: nobody is signed in any more, or the application has not arrived. What was seen and
 * pressed in the picture is not for whoever signs in next.
 */
export function takePictureDown() {
  document.documentElement.classList.remove('starting');
  hide('app', 'location-select-card', 'superadmin-menu-card');
  document.querySelectorAll<HTMLElement>('[data-pressed]').forEach(release);
  const list = element('location-buttons-list')!;
  if (isPicture(list)) clear(list);
}

function release(button: HTMLElement) {
  delete button.dataset.pressed;
  button.ariaBusy = null;
}

function clear(list: HTMLElement) {
  list.replaceChildren();
  delete list.dataset.picture;
}

/** Buttons that depend on the role of whoever sees the first screen. */
const OF_ROLES = ['btn-back-sa-list', 'sa-card-full'];

/**
 * Keeps a picture of the first screen for the next start. What may be over by then is left out: how rooms stand, and
 * counts.
 */
export function keepPicture(card: 'location-select-card' | 'superadmin-menu-card') {
  const account = localStorage.getItem(SIGNED_IN);
  if (!account || isTechnicianAccount()) return;
  const list = element('location-buttons-list')!.cloneNode(true) as HTMLElement;
  for (const state of list.querySelectorAll('.store .chip')) state.remove();
  for (const group of list.querySelectorAll('details')) group.open = false;
  // The page comes in Italian.
  const marked =
    linguaAttuale === 'it' ? [] : [...element(card)!.querySelectorAll<HTMLElement>('[data-i18n]')];
  const picture: Picture = {
    account,
    card,
    hidden: OF_ROLES.map((id) => [id, element(id)!.classList.contains('hidden')]),
    language: linguaAttuale,
    texts: marked.map(({ dataset, textContent }) => [dataset.i18n!, textContent]),
    ...(card === 'location-select-card' && { list: list.innerHTML.replace(/<!--.*?-->/gs, '') }),
  };
  localStorage.setItem(PICTURE, JSON.stringify(picture));
}

/** Whether the page still shows a picture in place of the stores. */
export const isPicture = (list: HTMLElement) => 'picture' in list.dataset;

/** Puts the stores themselves in the place of their picture. What was opened there stays open, and what was pressed is done. */
export function replacePicture(list: HTMLElement, draw: () => void) {
  if (!isPicture(list)) return draw();
  const headings = () =>
    [...list.querySelectorAll('details')].map((group) => [headingOf(group), group] as const);
  const open = headings().flatMap(([heading, { open }]) => (open ? heading : []));
  pressed = nameOf(list.querySelector('[data-pressed]')) ?? pressed;
  clear(list);
  draw();
  for (const [heading, group] of headings()) group.open ||= open.includes(heading);
  pressAgain();
}

/** Without the number of its stores, which may be another one by now. */
const headingOf = (group: HTMLElement) =>
  group.querySelector('summary > :not(.chip, [aria-hidden])')?.textContent ?? '';

/** What somebody has pressed in the picture of the stores. */
let pressed: string | undefined;

/** A store by its name and never by its place, which may be another one's by now. */
const nameOf = (button: Element | null | undefined) =>
  button ? (button.ariaLabel ?? button.querySelector('strong')?.textContent ?? undefined) : undefined;

/** Does what was pressed in the picture, once all that it may need is there. */
async function pressAgain() {
  const isStarting = document.documentElement.classList.contains('starting');
  const waiting = document.querySelector<HTMLElement>('[data-pressed]');
  const list = element('location-buttons-list')!;
  if (isStarting || isPicture(list) || !(waiting || pressed)) return;
  const name = pressed;
  pressed = undefined;
  completePage();
  await wholePage;
  if (waiting) release(waiting);
  const button = waiting ?? [...list.querySelectorAll('button')].find((button) => nameOf(button) === name);
  // Whoever was shut out meanwhile has no such button any more.
  if (button?.checkVisibility()) button.click();
}
