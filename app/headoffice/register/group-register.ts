import { markTab } from '../../frame/tab-marks';
import { loadSAAlboFornitori } from '../../goods/rating-view';
import { readMany } from '../../ground/bulk';
import { dayAfter } from '../../ground/clock';
import { clearAllListeners } from '../../ground/listeners';
import { element, field, hide, refill, show } from '../../ground/page';
import { stay } from '../../ground/state';
import { calendarDay, endOfDay, startOfDay } from '../../shell/dates';
import { reasonOf } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { storeRecords } from '../../stores/store-record';
import { belongsTo, type Category } from './categories';
import { type GroupRecord, readGroupRegister } from './group-record';
import { loadOrigins, type Origins } from './origins';
import { markChosenPeriod, refreshPeriod } from './periods';
import { list, say, startAtTop } from './record-list';

/** A filter of the register. `fornitori` shows the ratings of suppliers in place of the records. */
export type Filter = Category | 'fornitori';
export let SA_CURRENT_FILTER: Filter = 'ALL';

/** The records of the chosen days. */
interface Register {
  days: string;
  /** When the page last began to read all chosen days, in epoch ms. */
  since: number;
  records: GroupRecord[];
  origins: Origins;
  isWhole: boolean;
}
let register: Register | undefined;

/**
 * Records from before yesterday are only read again after this time, in ms: there may be tens of thousands, which
 * hardly change.
 */
const REUSE_TIME = 5 * 60_000;

/** Value of `stay` when the register was last shown. If `stay` has changed, the user has entered or left a store. */
let openedIn = -1;

/** Reads the group register again, and shows it. */
export function loadGlobalRegister() {
  register = undefined;
  showRegister();
}

export function setGlobalFilter(filter: Filter) {
  SA_CURRENT_FILTER = filter;
  showRegister();
}

const OF_STORE = ['checklist', 'buffet', 'merci', 'fornitori', 'pulizie'].map((view) => `view-reg-${view}`);

/** Shows the chosen days with the current filters. Records that were already read appear immediately. */
export function showRegister() {
  clearAllListeners();
  openedIn = stay;
  hide(...OF_STORE, 'local-reg-controls', 'local-reg-tabs-container');
  show('view-reg-temp');
  show('sa-register-controls');
  markTab(element('sa-reg-filters')!.querySelector(`[data-filter=${SA_CURRENT_FILTER}]`)!);
  populateLocaleFilter();

  refreshPeriod();
  markChosenPeriod();
  const [first, last] = [field('sa-reg-start'), field('sa-reg-end')];
  if (SA_CURRENT_FILTER === 'fornitori') return void loadSAAlboFornitori(field('sa-filter-locale').value);

  const days = `${first.value} ${last.value}`;
  const [from, to] = [startOfDay(first.value), endOfDay(last.value)];
  if (register?.days !== days || Date.now() - register.since > REUSE_TIME) {
    register = { days, since: Date.now(), records: [], origins: loadOrigins(), isWhole: false };
    read(register, from, to);
  } else if (register.isWhole) {
    register = { ...register };
    const yesterday = startOfDay(dayAfter(calendarDay(), -1));
    read(register, new Date(Math.max(+from, +yesterday)), to);
  }
  startAtTop();
  showFound(register);
}

async function read(mine: Register, from: Date, to: Date) {
  const isWanted = () => mine === register && openedIn === stay;
  const older = mine.records.filter(({ timestamp }) => timestamp < from.getTime());
  let found: GroupRecord[] = [];
  try {
    for await (const portion of readGroupRegister(from, to)) {
      if (!isWanted()) break;
      found = found.concat(portion);
      if (mine.isWhole) continue;
      mine.records = found;
      // The filter "ALL" shows the records immediately. Other filters wait until the types of stores and equipment are
      // known.
      if (SA_CURRENT_FILTER === 'ALL') showFound(mine);
      await mine.origins.areRead;
      showFound(mine);
    }
    mine.records = found.concat(older);
    mine.isWhole = isWanted();
    showFound(mine);
  } catch (error) {
    if (isWanted() && SA_CURRENT_FILTER !== 'fornitori')
      say(`${spoken('Errore caricamento dati: ', 'Could not load the data: ')}${reasonOf(error as Error)}`);
  }
  // If the records were not read completely, discard them, so that the next call reads them all.
  if (!mine.isWhole && mine === register) register = undefined;
}

function showFound(mine: Register) {
  const filter = SA_CURRENT_FILTER;
  if (mine !== register || openedIn !== stay || filter === 'fornitori') return;
  const store = field('sa-filter-locale').value;
  const found = mine.records.filter(
    (record) =>
      (store === 'ALL' || record.locale === store) && belongsTo(filter, record, mine.origins.of(record)),
  );
  const loadingText = mine.isWhole
    ? undefined
    : `📡 ${spoken('Sincronizzazione Globale...', 'Global Synchronisation...')}`;
  if (found.length) list(found, mine.origins, loadingText);
  else say(loadingText ?? spoken('Nessun dato trovato.', 'No data found.'));
}

/** Fills the store filter. */
export async function populateLocaleFilter() {
  if (field<HTMLSelectElement>('sa-filter-locale').options.length > 1) return;
  try {
    const stores = (await readMany({ from: storeRecords() })).map(({ id }) => id);
    refill('sa-filter-locale', [
      ['ALL', `📍 ${text('js_tutti_gli_store')}`],
      ...stores.map((store) => [store, store.toUpperCase()] as const),
    ]);
  } catch (error) {
    console.warn('Stores of the group register:', error);
  }
}
