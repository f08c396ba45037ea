import { write } from '../ground/page';
import { pause } from '../ground/timeouts';
import type { Category } from '../ordering/menu';
import type { ServiceOptions } from '../ordering/service-options';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import { takeOrder } from './bill-sheet';
import { connect } from './connection';
import { redraw } from './drawing';
import { aggiornaBadgeTavoloUI, aggiornaBottoneTornaSitoUI } from './head';
import { live } from './lazy-live';
import * as opening from './opening-record';
import { retryUntilSuccess } from './retry';
import { awaited, page } from './state';

/** How long the menu waits for the first answers of the server, in ms. */
const MAX_WAIT = 8000;

/** Maximum age of the allergens, in ms. If they are older, the guest's next touch refreshes them. */
const ALLERGENS_MAX_AGE = 10 * 60_000;

/**
 * The table in the page's web address. `undefined` if the address lacks the table or its dining room: then the table's
 * order cannot be found.
 */
const table = SALA_QR && TAVOLO_QR ? { sala: SALA_QR, tavolo: TAVOLO_QR } : undefined;

/** Shows a store's menu as soon as possible, and then keeps it up to date. */
export async function start(store: string) {
  aggiornaBadgeTavoloUI();
  write('md-nome-locale', store);
  await connect();
  const refresh = () => document.hidden || !latestMenu.length || refreshSheets();
  document.addEventListener('visibilitychange', refresh);
  // On a tablet that stays on the table, the page is never hidden. So a touch also refreshes the allergens, if they are
  // old.
  const refreshIfOld = () => performance.now() - refreshedAt < ALLERGENS_MAX_AGE || refresh();
  for (const touch of ['pointerdown', 'keydown'])
    document.addEventListener(touch, refreshIfOld, { passive: true });
  setInterval(refresh, 6 * ALLERGENS_MAX_AGE);

  // Read everything at once except the allergens: `takeMenu` reads them, since they depend on the menu.
  const reads = [
    opening.readServiceOptions(store).then(takeOptions),
    opening.readMenu(store).then(takeMenu),
    table && opening.readTable(store, table).then(takeOrder),
  ];
  opening.readCompanyName().then(takeCompany, console.warn);
  await Promise.race([Promise.allSettled(reads), pause(MAX_WAIT)]);
  awaited.delete('first answers');
  redraw('menu');

  // From here on, listeners deliver all changes. If the menu could not be read above, its listener delivers it, too.
  await retryUntilSuccess(live);
  await avviaListenerTavoloAttivo(store);
  const { followMenu, followServiceOptions } = await live();
  followServiceOptions(store, takeOptions);
  followMenu(store, takeMenu);
  // Ready dishes may count as served after some time. Then a formula's next round can begin, so redraw the menu.
  setInterval(() => redraw('rounds'), 10_000);
}

/** The last received menu. It is shown once `caricaCatalogoAllergeni` resolves. */
let latestMenu: Category[] = [];

/** When the last refresh of the allergens began, or when the page started; `-Infinity` after a failure. */
let refreshedAt = performance.now();

/** IDs for which the page has already looked for an allergen sheet, whether or not there was one. */
const knownSheets = new Set<string>();

/** IDs of the allergen sheets of all dishes, extras and options on a menu. */
function sheetsIn(menu: Category[]) {
  const names = new Set<string>();
  JSON.stringify(menu, (field, value) => {
    if (field === 'id_catalogo') names.add(value);
    return value;
  });
  return names;
}

async function readSheets(names: Set<string>) {
  const found = await opening.readAllergenSheets(names);
  page.MD_CATALOGO_MAP = new Map([...page.MD_CATALOGO_MAP, ...found]);
  for (const name of names) knownSheets.add(name);
  page.areAllergensKnown = [...sheetsIn(latestMenu)].every((name) => knownSheets.has(name));
}

/**
 * Refreshes the allergens when the guest takes out the phone again, or after a long time: head office may have changed
 * them. Without a network, the known ones stay.
 */
async function refreshSheets() {
  refreshedAt = performance.now();
  const said = () => JSON.stringify([page.areAllergensKnown, ...page.MD_CATALOGO_MAP]);
  const before = said();
  try {
    await readSheets(sheetsIn(latestMenu));
    if (said() !== before) redraw('menu', 'cart bar');
  } catch (error) {
    console.warn('Allergeni:', error);
    // A phone that wakes up may have no network yet: the next touch tries again.
    refreshedAt = Number.NEGATIVE_INFINITY;
  }
}

/**
 * Loads the allergens of the latest menu. Resolves after `MAX_WAIT` at the latest, but keeps trying: guests with
 * allergies rely on this data.
 */
export const caricaCatalogoAllergeni = () =>
  new Promise<void>((ended) => {
    let isOver = false;
    const end = (areKnown: boolean) => {
      const isNew = awaited.delete('sheets') || areKnown;
      isOver = true;
      page.areAllergensKnown = areKnown;
      ended();
      if (isNew) redraw('menu', 'cart bar');
    };
    const read = async () => {
      const names = sheetsIn(latestMenu);
      const missing = new Set([...names].filter((name) => !knownSheets.has(name)));
      if (missing.size) await readSheets(missing);
      end(true);
    };
    retryUntilSuccess(read, (error) => {
      console.warn('Allergeni:', error);
      end(false);
    });
    pause(MAX_WAIT).then(() => isOver || end(false));
  });

export async function avviaListenerTavoloAttivo(store = CURRENT_LOCALE) {
  page.unsubTavoloAttivo?.();
  page.unsubTavoloAttivo = table ? (await live()).followTable(store, table, takeOrder) : null;
}

function takeCompany(name?: string) {
  if (!name) return;
  page.NOME_AZIENDA = name;
  write('md-nome-locale', name);
}

function takeOptions(options: Partial<ServiceOptions> | undefined) {
  if (options) page.MD_PREFS = options;
  aggiornaBottoneTornaSitoUI();
  aggiornaBadgeTavoloUI();
  redraw('footer', 'cart bar', 'menu');
}

async function takeMenu(categories: Category[]) {
  // A new listener first delivers the menu that was already read: ignore it.
  if (latestMenu.length && JSON.stringify(categories) === JSON.stringify(latestMenu)) return;
  latestMenu = categories;
  await caricaCatalogoAllergeni();
  if (latestMenu !== categories) return;
  awaited.delete('menu');
  page.MD_MENU = categories;
  redraw('categories', 'chips', 'menu', 'cart bar');
}
