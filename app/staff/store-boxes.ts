import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field } from '../ground/page';
import { readOnServer, readSoon } from '../ground/reading';
import { spoken, text } from '../shell/dictionary';
import { storeRecords } from '../stores/store-record';

/* The stores that a user may enter: a box for each, and one for all that there are and will be. */

const everywhere = () => field('new-user-loc-all');
const boxes = () => [...document.querySelectorAll<HTMLInputElement>('.user-loc-checkbox')];

/** Ends when the boxes stand, or have failed to come: only then can a user's stores be ticked. */
export let storesRead: Promise<void> = Promise.resolve();
let known = false;

/** Draws the boxes anew. A store that had one keeps it, and with it the choice that somebody is just making. */
export function drawStoreBoxes() {
  storesRead = readStores();
}

async function readStores() {
  const grid = element('new-user-locales-grid')!;
  if (!known) render(html`<p class="muted">${text('loading_locali')}</p>`, grid);
  try {
    // What this device remembers must do without a network, but not while the server is slow: a store without a box
    // would be taken from every user who is changed.
    const { docs } = await (navigator.onLine ? readOnServer : readSoon)(storeRecords());
    known = true;
    render(html`${repeat(docs, ({ id }) => id, storeBox)}`, grid);
    if (everywhere().checked) toggleAllLocales(true);
  } catch (error) {
    console.warn(error);
    known = false;
    render(html`<p class="notice bad" role="alert">${couldNotRead()}</p>`, grid);
  }
}

export const couldNotRead = () => spoken('Errore caricamento locali.', 'The stores could not be loaded.');

const storeBox = ({ id }: { id: string }) => html`
  <label><input type="checkbox" class="user-loc-checkbox" value=${id} /> <span>${id}</span></label>
`;

/** Ticks and locks all boxes, or frees them without a tick. */
export function toggleAllLocales(all: boolean) {
  for (const box of boxes()) {
    box.checked = all;
    box.disabled = all;
  }
}

/** Waits for a box for each of these stores: one may be newer than the boxes, and would be taken from its user. */
export async function boxesFor(assigned: readonly string[]) {
  await storesRead;
  const offered = ['ALL', ...boxes().map((box) => box.value)];
  if (assigned.every((store) => offered.includes(store))) return;
  drawStoreBoxes();
  await storesRead;
}

export function tickStores(assigned: readonly string[]) {
  const all = assigned.includes('ALL');
  everywhere().checked = all;
  toggleAllLocales(all);
  if (!all) for (const box of boxes()) box.checked = assigned.includes(box.value);
}

/** The chosen stores; none can be named while it is not known which ones there are. */
export function tickedStores(): string[] | undefined {
  if (everywhere().checked) return ['ALL'];
  return known
    ? boxes()
        .filter((box) => box.checked)
        .map((box) => box.value)
    : undefined;
}
