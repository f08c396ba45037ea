import { write } from '../ground/page';
import { pause } from '../ground/silence';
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

/** Without its room a table has no order that could be found again. */
const table = SALA_QR && TAVOLO_QR ? { sala: SALA_QR, tavolo: TAVOLO_QR } : undefined;

/** Shows the menu of a store as soon as it can be read, and then follows it for as long as the page is open. */
export async function start(store: string) {
  aggiornaBadgeTavoloUI();
  write('md-nome-locale', store);
  await connect();

  // All is asked for at once. The menu is drawn when the allergens of its dishes are known.
  const reads = [
    opening.readServiceOptions(store).then(takeOptions),
    opening.readMenu(store).then(takeMenu),
    table && opening.readTable(store, table).then(takeOrder),
  ];
  opening.readCompanyName().then(takeCompany, console.warn);
  await Promise.race([Promise.allSettled([caricaCatalogoAllergeni(), ...reads]), pause(PATIENCE)]);
  awaited.delete('first answers');
  redraw('menu');

  // From now on every change is heard, and what could not be read comes as well.
  await untilItWorks(live);
  await avviaListenerTavoloAttivo(store);
  const { followMenu, followServiceOptions } = await live();
  followServiceOptions(store, takeOptions);
  followMenu(store, takeMenu);
  document.addEventListener('visibilitychange', () => document.hidden || refreshSheets());
}

/**
 * Reads the allergens anew for a guest who takes the phone out again: since then head office may have written that a dish
 * holds something else. What was known stays where there is no network.
 */
async function refreshSheets() {
  try {
    page.MD_CATALOGO_MAP = await opening.readAllergenSheets();
    page.areAllergensKnown = true;
    redraw('menu');
  } catch (error) {
    console.warn('Allergeni:', error);
  }
}

/**
 * Ends when the allergens are known, or cannot be had for now: before, nobody sees a dish. It goes on trying then, since a
 * guest who must not eat something relies on them.
 */
export const caricaCatalogoAllergeni = () =>
  new Promise<void>((ended) => {
    const end = (areKnown: boolean) => {
      const isNew = awaited.delete('sheets') || areKnown;
      page.areAllergensKnown = areKnown;
      ended();
      if (isNew) redraw('menu');
    };
    const read = async () => {
      page.MD_CATALOGO_MAP = await opening.readAllergenSheets();
      end(true);
    };
    untilItWorks(read, (error) => {
      console.warn('Allergeni:', error);
      end(false);
    });
    pause(PATIENCE).then(() => awaited.has('sheets') && end(false));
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

function takeMenu(categories: Category[]) {
  // What is followed begins with what has been read already.
  const isKnown = !awaited.delete('menu') && JSON.stringify(categories) === JSON.stringify(page.MD_MENU);
  if (isKnown) return;
  page.MD_MENU = categories;
  redraw('categories', 'chips', 'menu');
}
