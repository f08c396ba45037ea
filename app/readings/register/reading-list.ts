import { html, nothing, render } from 'lit-html';
import { stopOf } from '../../ground/listeners';
import { element, field, isDisplayed, refill } from '../../ground/page';
import { followPeriod } from '../../ground/period-records';
import type { Listed } from '../../ground/reading';
import { openStore, perStore } from '../../ground/state';
import { registerPeriod } from '../../register/period';
import { text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { CONFIG_MACCHINARI, findMachine, isFryer } from '../equipment-record';
import { readingsOf, type StoredReading } from '../reading-record';
import { readingRow } from './reading-row';

const SLOT = 'unsubRegistro';

/** The readings of the chosen days, newest first; `null` until they have loaded. */
const readings = perStore<Listed<StoredReading>[] | null>(() => null);
export const loadedReadings = () => readings.value ?? [];

/** Clears the list when the user leaves the store: the next store's readings appear in the same element. */
export const emptyListWithStore = () => readings.whenSet((loaded) => loaded ?? show(nothing));

/** The store and days whose readings are shown. `loadSooner` speeds up their loading while a user is waiting. */
let followed = '';
let loadSooner = () => {};

/** Listens to the open store's readings of the chosen days. */
export function loadRegistro() {
  const store = openStore();
  if (!store) return;
  const period = registerPeriod();
  const wanted = `${store} ${period.from} ${period.to}`;
  // The listener for these readings is already running.
  if (stopOf(SLOT) && followed === wanted) {
    if (!readings.value) loadSooner();
    return offerMachines();
  }

  followed = wanted;
  readings.value = null;
  applyLocalFilters();
  loadSooner = followPeriod(
    SLOT,
    readingsOf(store),
    period,
    (found) => {
      readings.value = found;
      offerMachines();
    },
    (error) => show(html`<p class="notice bad">${text('js_err_sincro')} ${error.message}</p>`),
  );
  if (isDisplayed('list')) loadSooner();
}

const typeOf = (machine: string) =>
  findMachine(machine, CONFIG_MACCHINARI.value)?.type ?? (isFryer(machine) ? 'olio' : undefined);

/** Fills the machine filter for the chosen type, and selects all. */
export const updateMacchinariFilterOptions = () => offerMachines('ALL');

/** Fills the machine filter. Without `chosen`, the user's selection stays if it is still offered. */
export function offerMachines(chosen?: string) {
  const type = field('filter-type').value;
  const machines = Object.keys(CONFIG_MACCHINARI.value).filter(
    (machine) => type === 'ALL' || typeOf(machine) === type,
  );
  refill(
    'filter-machine',
    [['ALL', text('js_tutti_macchinari')], ...machines.map((machine) => [machine, machine] as const)],
    chosen,
  );
  applyLocalFilters();
}

/** Shows the readings that pass both equipment filters. */
export function applyLocalFilters() {
  const loaded = readings.value;
  if (!loaded) return showMessage(`📡 ${text('js_caricamento_reg')}`);
  if (!loaded.length) return showMessage(text('js_nessun_dato_periodo'));
  const [type, machine] = [field('filter-type').value, field('filter-machine').value];
  const passing = loaded.filter(
    ({ macchinario }) =>
      (machine === 'ALL' || findMachine(macchinario, CONFIG_MACCHINARI.value)?.name === machine) &&
      (type === 'ALL' || (typeOf(macchinario) ?? 'freddo') === type),
  );
  if (passing.length) showRows(passing);
  else showMessage(text('js_nessun_ris_filtri'));
}

const FIRST_ROWS = 60;
let rows = FIRST_ROWS;

/** Draws the first rows at once, and the others later, while the list is visible. */
function showRows(passing: Listed<StoredReading>[]) {
  const row = safely((reading: Listed<StoredReading>) => readingRow(reading, typeOf(reading.macchinario)));
  show(html`<ol class="records">${passing.slice(0, rows).map(row)}</ol>`);
  if (passing.length <= rows) return;
  requestAnimationFrame(() => setTimeout(showMoreRows));
}

function showMoreRows() {
  if (!isDisplayed('list')) return;
  rows *= 4;
  applyLocalFilters();
}

function showMessage(words: string) {
  rows = FIRST_ROWS;
  show(html`<p class="empty">${words}</p>`);
}

const show = (content: unknown) => {
  render(content, element('list')!);
};
