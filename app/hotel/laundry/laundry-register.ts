import { html, nothing, render } from 'lit-html';
import { latestOnly } from '../../ground/latest';
import { element, field, isDisplayed } from '../../ground/page';
import { openStore } from '../../ground/state';
import { pause } from '../../ground/timeouts';
import { daysOf } from '../../register/period';
import { recordOrigin } from '../../register/record-origin';
import { dateText, startOfDay, timeText } from '../../shell/dates';
import { text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { followMovements, type ListedMovement, readKnownMovements, readMovements } from './linen-record';

/** The linen movements from and to the open store, with filters. */
export const laundryRegister = html`
  <div class="filters">
    <select id="laundry-filter-outcome" data-i18n-label="js_tutti_movimenti" @change=${showChosenMovements}>
      <option value="ALL" data-i18n="js_tutti_movimenti"></option>
      <option value="SPORCO INVIATO" data-i18n="js_sporco_inviato"></option>
      <option value="PULITO RICEVUTO" data-i18n="js_pulito_ricevuto"></option>
      <option value="SCARTO/DANNI" data-i18n="cr_laundry_scarti"></option>
    </select>
    <select id="laundry-filter-period" data-i18n-label="js_ultimi_30_gg" @change=${showChosenMovements}>
      <option value="1" data-i18n="js_oggi"></option>
      <option value="7" data-i18n="js_ultimi_7_gg"></option>
      <option value="30" data-i18n="js_ultimi_30_gg"></option>
      <option value="ALL" data-i18n="js_tutto_storico"></option>
    </select>
  </div>
  <div id="laundry-registry-list"></div>
  <div id="laundry-registry-end"></div>
`;

type Period = '1' | '7' | '30' | 'ALL';

/** Shows the linen movements for the chosen filters. Also runs when a new day begins, since the periods move. */
export function showChosenMovements() {
  const period = field('laundry-filter-period').value as Period;
  loadRegistroLaundry(field('laundry-filter-outcome').value, period);
}

const put = (content: unknown) => render(content, element('laundry-registry-list')!);

const nextLoad = latestOnly();

/**
 * Shows the linen movements of a period: all, or only one kind (`outcome`). Listens only to today's movements, since
 * earlier ones hardly ever change.
 */
export function loadRegistroLaundry(outcome = 'ALL', period: Period = '30') {
  const store = openStore();
  if (!store) return;
  field('laundry-filter-outcome').value = outcome;
  field('laundry-filter-period').value = period;
  put(html`<p class="empty">${text('js_ricerca_mov_corso')}</p>`);

  const isLatest = nextLoad();
  const today = startOfDay();
  let latest: ListedMovement[] | undefined;
  let older: ListedMovement[] | undefined;
  let isComplete = false;
  [found, drawnCount] = [[], PAGE_SIZE];
  // Show each result as it arrives: the server may be silent for a long time.
  const show = () => {
    if (!isLatest()) return;
    found = movementsOf(store, [...(latest ?? []), ...(older ?? [])], outcome);
    isSearching = !latest || !isComplete;
    draw();
  };
  followMovements(today, (movements) => {
    latest = movements;
    show();
  });
  // Without a network, show the movements in this device's cache, and retry until the server answers.
  const from = FIRST_DAY[period]();
  const findOlder = async (): Promise<void> => {
    try {
      older = await readMovements(from, today);
      isComplete = true;
    } catch (error) {
      console.warn(error);
      older ??= await readKnownMovements(from, today);
    }
    show();
    if (isComplete) return;
    await pause(RETRY_DELAY);
    if (isLatest() && isDisplayed('laundry-registry-list')) await findOlder();
  };
  findOlder().catch(console.warn);
}

const RETRY_DELAY = 3000;

const FIRST_DAY: Record<Period, () => Date> = {
  '1': () => startOfDay(),
  '7': () => startOfDay(daysOf('settimana')[0]),
  '30': () => startOfDay(daysOf('mese')[0]),
  ALL: () => new Date(0),
};

/** How many rows are drawn at first, and added whenever the user reaches the end. */
const PAGE_SIZE = 100;
let found: ListedMovement[] = [];
let drawnCount = PAGE_SIZE;
let isSearching = false;

const draw = () =>
  put(html`
    ${isSearching && !found.length ? nothing : listed(found.slice(0, drawnCount), row, text('js_nessun_mov_filtri'), 'records')}
    ${isSearching ? html`<p class="empty">${text('js_ricerca_mov_corso')}</p>` : nothing}
  `);

export const followEndOfMovements = () =>
  new IntersectionObserver(([end]) => {
    if (!end!.isIntersecting || drawnCount >= found.length) return;
    drawnCount += PAGE_SIZE;
    draw();
  }).observe(element('laundry-registry-end')!);

/** The linen movements from and to a store, latest first. */
const movementsOf = <Movement extends Omit<ListedMovement, 'id'>>(
  store: string,
  movements: Movement[],
  outcome: string,
) =>
  movements
    .filter(
      ({ mittente, destinatario, esito }) =>
        [mittente, destinatario].some((place) => place?.trim() === store.trim()) &&
        (outcome === 'ALL' || esito === outcome),
    )
    .sort((one, other) => other.timestamp - one.timestamp);

/**
 * Colour and name of each kind of linen movement. The dictionary's texts for dirty and clean linen already contain an
 * icon.
 */
const LOOKS: Record<string, [tone: string, name: () => string]> = {
  'SPORCO INVIATO': ['bad', () => text('js_sporco_inviato')],
  'PULITO RICEVUTO': ['ok', () => text('js_pulito_ricevuto')],
  'SCARTO/DANNI': ['warn', () => `⚠️ ${text('cr_laundry_scarti')}`],
};

function row(movement: ListedMovement) {
  const { esito, mittente, destinatario, dettaglio_capi, valore, totale_capi, azione } = movement;
  const [tone, name] = LOOKS[esito] ?? ['info', () => `🔵 ${esito}`];
  const moment = `${dateText(movement.timestamp)} - ${timeText(movement.timestamp)}`;
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>${name()}</strong></p>
      ${recordOrigin(moment, `${text('js_resp')} ${movement.operatore}`)}
      <div class="record-more">
        <p>📍 <b>${text('reg_da')}</b> ${mittente || 'N/D'} ➡️ <b>${text('reg_a')}</b> ${destinatario || 'N/D'}</p>
        ${
          dettaglio_capi
            ? html`<p class="laundry-pieces">
                ${dettaglio_capi.map(({ nome, quantita }) => html`<span>${nome} <b>x${quantita}</b></span>`)}
              </p>`
            : html`<p>${text('js_nessun_dettaglio_salvato')}</p>`
        }
        <p>${text('js_totale_capi_mov')}: <b>${valore ?? totale_capi ?? 0}</b></p>
        ${azione ? html`<p>📝 Note: ${azione}</p>` : nothing}
      </div>
    </li>
  `;
}
