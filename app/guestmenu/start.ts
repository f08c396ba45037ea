import { write } from '../ground/page';
import { pause } from '../ground/timeouts';
import type { Category } from '../ordering/menu';
import type { ServiceOptions } from '../ordering/service-options';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import { takeOrder } from './bill-sheet';
import { connect } from './connection';
import { redraw } from './drawing';
import { aggiornaBadgeTavoloUI, aggiornaBottoneTornaSitoUI } from './head';
import { live } from './later';
import * as opening from './opening-record';
import { untilItWorks } from './perseverance';
import { awaited, page } from './state';

/** A network that says nothing for so long keeps the menu waiting no more. */
const PATIENCE = 8000;

/** So long the allergens of a menu count that somebody is reading. */
const A_WHILE = 10 * 60_000;

/** Without its room a table has no order that could be found again. */
const table = SALA_QR && TAVOLO_QR ? { sala: SALA_QR, tavolo: TAVOLO_QR } : undefined;

/** Shows the menu of a store as soon as it can be read, and then follows it for as long as the page is open. */
export async function start(store: string) {
  aggiornaBadgeTavoloUI();
  write('md-nome-locale', store);
  await connect();
  const refresh = () => document.hidden || !heard.length || refreshSheets();
  document.addEventListener('visibilitychange', refresh);
  // A tablet that lies on the table for guests is never put away: whoever takes it up reads what holds now.
  const takeUp = () => performance.now() - refreshedAt < A_WHILE || refresh();
  for (const touch of ['pointerdown', 'keydown']) document.addEventListener(touch, takeUp, { passive: true });
  setInterval(refresh, 6 * A_WHILE);

  // All is asked for at once, but for the allergens: the menu says of which dishes. It is drawn when they are known.
  const reads = [
    opening.readServiceOptions(store).then(takeOptions),
    opening.readMenu(store).then(takeMenu),
    table && opening.readTable(store, table).then(takeOrder),
  ];
  opening.readCompanyName().then(takeCompany, console.warn);
  await Promise.race([Promise.allSettled(reads), pause(PATIENCE)]);
  awaited.delete('first answers');
  redraw('menu');

  // From now on every change is heard, and what could not be read comes as well.
  await untilItWorks(live);
  await avviaListenerTavoloAttivo(store);
  const { followMenu, followServiceOptions } = await live();
  followServiceOptions(store, takeOptions);
  followMenu(store, takeMenu);
  // Where no waiter says that a round has come, it ends after a while.
  setInterval(() => redraw('rounds'), 10_000);
}

/** The menu as it was last heard; it is shown when the allergens of its dishes are known. */
let heard: Category[] = [];

/** When its allergens were last asked for anew, or the page began. */
let refreshedAt = performance.now();

/** The sheets that have been read, or do not exist. */
const asked = new Set<string>();

/** The sheets that a menu names: of its dishes, and of all that can be chosen with them. */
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
  for (const name of names) asked.add(name);
  page.areAllergensKnown = [...sheetsIn(heard)].every((name) => asked.has(name));
}

/**
 * Reads the allergens anew for a guest who takes the phone out again, or has looked at it for long: since then head office may
 * have written that a dish holds something else. What was known stays where there is no network.
 */
async function refreshSheets() {
  refreshedAt = performance.now();
  const said = () => JSON.stringify([page.areAllergensKnown, ...page.MD_CATALOGO_MAP]);
  const before = said();
  try {
    await readSheets(sheetsIn(heard));
    if (said() !== before) redraw('menu', 'cart bar');
  } catch (error) {
    console.warn('Allergeni:', error);
    // A phone that wakes up may have no network yet: whoever touches it next asks again.
    refreshedAt = Number.NEGATIVE_INFINITY;
  }
}

/**
 * Ends when the allergens of all dishes are known, or cannot be had for now: before, nobody sees a dish. It goes on trying
 * then, since a guest who must not eat something relies on them.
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
      const names = sheetsIn(heard);
      const missing = new Set([...names].filter((name) => !asked.has(name)));
      if (missing.size) await readSheets(missing);
      end(true);
    };
    untilItWorks(read, (error) => {
      console.warn('Allergeni:', error);
      end(false);
    });
    pause(PATIENCE).then(() => isOver || end(false));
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
  // What is followed begins with what has been read already.
  if (heard.length && JSON.stringify(categories) === JSON.stringify(heard)) return;
  heard = categories;
  await caricaCatalogoAllergeni();
  if (heard !== categories) return;
  awaited.delete('menu');
  page.MD_MENU = categories;
  redraw('categories', 'chips', 'menu', 'cart bar');
}
