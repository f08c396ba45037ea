import { html, render } from 'lit-html';
import { element } from '../ground/page';
import { openStore } from '../ground/state';
import { timeText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { wasInOrder } from './compliance';
import { followTodaysReceipts, type ListedReceipt } from './receipt-record';

/** Follows what has arrived in the open store today. */
export function loadMerciToday() {
  const store = openStore();
  if (!store) return;
  followTodaysReceipts(store, (receipts) =>
    render(listed(receipts, arrival, text('js_nessun_arrivo'), 'records'), element('merci-list-today')!),
  );
}

const arrival = ({ fornitore, prodotti, esito_globale, timestamp }: ListedReceipt) => html`
  <li class=${wasInOrder(esito_globale) ? 'ok' : 'bad'}>
    <p class="record-name">
      <strong>${fornitore}</strong> (${prodotti.length} ${text('js_prodotti').toLowerCase()})
    </p>
    <p class="record-value">${timeText(timestamp)}</p>
    <p class="record-more">${esito_globale}</p>
  </li>
`;
