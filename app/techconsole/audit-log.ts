import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { dayAndMonthText, timeText } from '../shell/dates';
import { _resetSysModal, reasonOf, showCustomAlert, whileBusy } from '../shell/dialogs';
import { type AuditEntry, readAuditLog } from '../stores/audit-record';
import { chosenStore } from './target';

/** Shows who did what in the chosen store. */
export async function showAuditLogs() {
  const store = await chosenStore();
  if (!store) return;
  _resetSysModal();
  const title = `LOG AZIONI: ${store}`;
  const content = await whileBusy(readAuditLog(store), html`⏳ Caricamento log...`, title, '📜').then(
    (entries) =>
      entries.length
        ? html`<ul class="list audit-log">${entries.map(card)}</ul>`
        : html`Nessuna azione registrata per <strong>${store}</strong>.`,
    (error) => html`Errore lettura log: ${reasonOf(error)}`,
  );
  await showCustomAlert(content, title, '📜', 'INDIETRO');
  operations.openTechPanel();
}

const card = ({ action = '', timestamp, details, user }: AuditEntry) => html`
  <li class=${toneOf(action)}>
    <p class="toolbar">
      <span class="chip ${toneOf(action)}">${action}</span>
      <span class="muted small">${timestamp ? `${dayAndMonthText(timestamp)}, ${timeText(timestamp)}` : 'N/D'}</span>
    </p>
    <p>${details}</p>
    <p class="muted small">👤 ${user}</p>
  </li>
`;

const toneOf = (action: string) =>
  action.includes('DELETE') ? 'bad' : action.includes('EDIT') ? 'warn' : 'info';
