import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field } from '../ground/page';
import { readOnServer, readSoon } from '../ground/reading';
import { spoken, text } from '../shell/dictionary';
import { storeRecords } from '../stores/store-record';

/* Checkboxes for the stores that a user may enter, and one for all current and future stores. */

const everywhere = () => field('new-user-loc-all');
const boxes = () => [...document.querySelectorAll<HTMLInputElement>('.user-loc-checkbox')];

/** Resolves once the checkboxes for stores have loaded, or have failed to load. Before that, some may be missing. */
export let storesRead: Promise<void> = Promise.resolve();
let areStoresKnown = false;

/** Reloads the checkboxes for the stores that a user may enter. Ticked ones stay ticked, unless loading fails. */
export function drawStoreBoxes() {
  storesRead = readStores();
}

async function readStores() {
  const grid = element('new-user-locales-grid')!;
  if (!areStoresKnown) render(html`<p class="muted">${text('loading_locali')}</p>`, grid);
  try {
    // Read the cache only without a network, since it may lack stores. If a store has no checkbox in the form, saving a
    // user takes away that user's right to enter the store.
    const { docs } = await (navigator.onLine ? readOnServer : readSoon)(storeRecords());
    areStoresKnown = true;
    render(html`${repeat(docs, ({ id }) => id, storeBox)}`, grid);
    if (everywhere().checked) toggleAllLocales(true);
  } catch (error) {
    console.warn(error);
    areStoresKnown = false;
    render(html`<p class="notice bad" role="alert">${couldNotRead()}</p>`, grid);
  }
}

export const couldNotRead = () => spoken('Errore caricamento locali.', 'The stores could not be loaded.');

const storeBox = ({ id }: { id: string }) => html`
  <label><input type="checkbox" class="user-loc-checkbox" value=${id} /> <span>${id}</span></label>
`;

/** Ticks and disables the checkboxes of all stores, or unticks and enables them. */
export function toggleAllLocales(all: boolean) {
  for (const box of boxes()) {
    box.checked = all;
    box.disabled = all;
  }
}

/**
 * Reloads the checkboxes if one of the user's stores has none. Otherwise, saving the user would take away the right to
 * enter that store.
 */
export async function ensureBoxesFor(assigned: readonly string[]) {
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

/** Returns the ticked stores, or `ALL`. `undefined` if the list of stores has not loaded. */
export function tickedStores(): string[] | undefined {
  if (everywhere().checked) return ['ALL'];
  return areStoresKnown
    ? boxes()
        .filter((box) => box.checked)
        .map((box) => box.value)
    : undefined;
}
