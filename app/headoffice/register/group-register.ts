import { html, nothing, render } from 'lit-html';
import { markTab } from '../../frame/tab-marks';
import { loadSAAlboFornitori } from '../../goods/rating-view';
import { readMany } from '../../ground/bulk';
import { clearAllListeners } from '../../ground/listeners';
import { element, field, hide, refill, show } from '../../ground/page';
import { stay } from '../../ground/state';
import { calendarDay, endOfDay, startOfDay } from '../../shell/dates';
import { reasonOf } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { storeRecords } from '../../stores/store-record';
import { belongsTo, type Category, type Origin } from './categories';
import { type GroupRecord, readGroupRegister } from './group-record';
import { GLOBAL_LOGS_CACHE, listRecords } from './listed-records';
import { readOrigins } from './origins';
import { markChosenPeriod } from './periods';
import { registerRow } from './register-row';

/** Supplier ratings are shown in the same place. */
export type Filter = Category | 'fornitori';
export let SA_CURRENT_FILTER: Filter = 'ALL';

interface Register {
  records: GroupRecord[];
  originOf: (record: GroupRecord) => Origin;
}

/** The days that were read last. Filters look through them, and need not wait for tens of thousands of records again. */
let asked: { days: string; since: number; answer: Promise<Register> } | undefined;
const STILL_FRESH = 5 * 60_000;

/** Reads the register of the group anew, and shows it. */
export function loadGlobalRegister() {
  asked = undefined;
  return showRegister();
}

export function setGlobalFilter(filter: Filter) {
  SA_CURRENT_FILTER = filter;
  return showRegister();
}

const OF_STORE = ['checklist', 'buffet', 'merci', 'fornitori', 'pulizie'].map((view) => `view-reg-${view}`);

/** Shows the chosen days, as the filters want them. */
export async function showRegister() {
  clearAllListeners();
  const mine = stay;
  hide(...OF_STORE, 'local-reg-controls', 'local-reg-tabs-container');
  show('view-reg-temp');
  show('sa-register-controls');
  populateLocaleFilter();

  const [first, last] = [field('sa-reg-start'), field('sa-reg-end')];
  for (const day of [first, last]) day.value ||= calendarDay();
  markChosenPeriod();
  markTab(element('sa-reg-filters')!.querySelector(`[data-filter=${SA_CURRENT_FILTER}]`)!);
  const store = field('sa-filter-locale').value;
  const filter = SA_CURRENT_FILTER;
  if (filter === 'fornitori') return loadSAAlboFornitori(store);

  say(`📡 ${spoken('Sincronizzazione Globale...', 'Global Synchronisation...')}`);
  const days = `${first.value} ${last.value}`;
  if (asked?.days !== days || Date.now() - asked.since > STILL_FRESH)
    asked = { days, since: Date.now(), answer: read(startOfDay(first.value), endOfDay(last.value)) };
  try {
    const { records, originOf } = await asked.answer;
    if (mine !== stay) return;
    const found = records.filter(
      (record) => (store === 'ALL' || record.locale === store) && belongsTo(filter, record, originOf(record)),
    );
    if (!found.length) return say(spoken('Nessun dato trovato.', 'No data found.'));
    listRecords(found);
    drawn = AT_ONCE;
    draw(originOf);
  } catch (error) {
    asked = undefined;
    if (mine === stay)
      say(`${spoken('Errore caricamento dati: ', 'Could not load the data: ')}${reasonOf(error as Error)}`);
  }
}

async function read(from: Date, to: Date): Promise<Register> {
  const records = await readGroupRegister(from, to);
  return { records, originOf: await readOrigins(records) };
}

const place = () => element('list')!;
const say = (words: string) => render(html`<p class="empty">${words}</p>`, place());

/** There may be tens of thousands: so many are drawn at once, and more whenever the end of the list comes into sight. */
const AT_ONCE = 60;
let drawn = AT_ONCE;

function draw(originOf: Register['originOf']) {
  const row = safely((position: number) => {
    const record = GLOBAL_LOGS_CACHE[position]!;
    return registerRow(record, originOf(record), position);
  });
  const positions = [...GLOBAL_LOGS_CACHE.keys()].slice(0, drawn);
  const isMore = drawn < GLOBAL_LOGS_CACHE.length;
  render(
    html`
      <ol class="records group-records">${positions.map(row)}</ol>
      ${isMore ? html`<p id="group-register-end"></p>` : nothing}
    `,
    place(),
  );
  seeEnd?.disconnect();
  if (!isMore) return;
  seeEnd = new IntersectionObserver(([end]) => {
    if (!end!.isIntersecting) return;
    drawn += AT_ONCE;
    draw(originOf);
  });
  seeEnd.observe(element('group-register-end')!);
}

let seeEnd: IntersectionObserver | undefined;

/** Offers all stores, once. */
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
