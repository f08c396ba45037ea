import { html, render } from 'lit-html';
import { element } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { calendarDay, timeText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { LOADING_PLACEHOLDER, listed } from '../shell/listed';
import { wasInOrder } from './compliance';
import { followTodaysReceipts, type ListedReceipt } from './receipt-record';

const shownDay = perStore(() => '');

/** Listens to today's deliveries of the open store. */
export function loadMerciToday() {
  const store = openStore();
  if (!store) return;
  const today = calendarDay();
  if (shownDay.value !== today) show(LOADING_PLACEHOLDER);
  followTodaysReceipts(store, (receipts) => {
    shownDay.value = today;
    show(listed(receipts, arrival, text('js_nessun_arrivo'), 'records'));
  });
}

const show = (content: unknown) => render(content, element('merci-list-today')!);

const arrival = ({ fornitore, prodotti, esito_globale, timestamp }: ListedReceipt) => html`
  <li class=${wasInOrder(esito_globale) ? 'ok' : 'bad'}>
    <p class="record-name">
      <strong>${fornitore}</strong> (${prodotti.length} ${text('js_prodotti').toLowerCase()})
    </p>
    <p class="record-value">${timeText(timestamp)}</p>
    <p class="record-more">${esito_globale}</p>
  </li>
`;
