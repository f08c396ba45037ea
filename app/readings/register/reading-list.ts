import { html, nothing, render } from 'lit-html';
import { stopOf } from '../../ground/listeners';
import { element, field, isDisplayed, refill } from '../../ground/page';
import { followPeriod } from '../../ground/period-records';
import type { Listed } from '../../ground/reading';
import { openStore, perStore } from '../../ground/state';
import { registerPeriod } from '../../register/period';
import { text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { CONFIG_MACCHINARI, isFryer, machineCalled } from '../equipment-record';
import { readingsOf, type StoredReading } from '../reading-record';
import { readingRow } from './reading-row';

const SLOT = 'unsubRegistro';

/** The readings of the chosen days, newest first; `null` until they have come. */
const readings = perStore<Listed<StoredReading>[] | null>(() => null);
export const loadedReadings = () => readings.value ?? [];

/** A store that is left takes its readings along: those of the whole group are shown in the same place. */
export const emptyListWithStore = () => readings.whenSet((loaded) => loaded ?? show(nothing));

/** The store and the days that are being followed, and how to have their readings sooner. */
let followed = '';
let hurry = () => {};

/** Follows the open store's readings of the chosen days. */
export function loadRegistro() {
  const store = openStore();
  if (!store) return;
  const period = registerPeriod();
  const wanted = `${store} ${period.from} ${period.to}`;
  // The list has followed these readings since the store was opened: it only has to be shown.
  if (stopOf(SLOT) && followed === wanted) {
    if (!readings.value) hurry();
    return offerMachines();
  }

  followed = wanted;
  readings.value = null;
  applyLocalFilters();
  hurry = followPeriod(
    SLOT,
    readingsOf(store),
    period,
    (found) => {
      readings.value = found;
      offerMachines();
    },
    (error) => show(html`<p class="notice bad">${text('js_err_sincro')} ${error.message}</p>`),
  );
  if (isDisplayed('list')) hurry();
}

const typeOf = (machine: string) =>
  machineCalled(machine, CONFIG_MACCHINARI.value)?.type ?? (isFryer(machine) ? 'olio' : undefined);

/** Offers the machines of the chosen type, all of them chosen at first. */
export const updateMacchinariFilterOptions = () => offerMachines('ALL');

/** A reading that arrives, or a machine that is added, leaves alone what somebody has chosen. */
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

/** Shows the loaded readings that the two equipment filters let through. */
export function applyLocalFilters() {
  const loaded = readings.value;
  if (!loaded) return showMessage(`📡 ${text('js_caricamento_reg')}`);
  if (!loaded.length) return showMessage(text('js_nessun_dato_periodo'));
  const [type, machine] = [field('filter-type').value, field('filter-machine').value];
  const passing = loaded.filter(
    ({ macchinario }) =>
      (machine === 'ALL' || machineCalled(macchinario, CONFIG_MACCHINARI.value)?.name === machine) &&
      (type === 'ALL' || (typeOf(macchinario) ?? 'freddo') === type),
  );
  if (passing.length) showRows(passing);
  else showMessage(text('js_nessun_ris_filtri'));
}

const SCREENFUL = 60;
let rows = SCREENFUL;

/** What fits on the screen comes first; the rest follows while it is being read, and not before somebody looks. */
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
  rows = SCREENFUL;
  show(html`<p class="empty">${words}</p>`);
}

const show = (content: unknown) => {
  render(content, element('list')!);
};
