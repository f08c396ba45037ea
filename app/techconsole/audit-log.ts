import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { dayAndMonthText, timeText } from '../shell/dates';
import { _resetSysModal, reasonOf, showCustomAlert, whileBusy } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { type AuditEntry, readAuditLog } from '../stores/audit-record';
import { chosenStore } from './target';

/** Shows the audit log of the chosen store. */
export async function showAuditLogs() {
  const store = await chosenStore();
  if (!store) return;
  _resetSysModal();
  const title = `${spoken('LOG AZIONI', 'ACTION LOG')}: ${store}`;
  const loading = spoken(html`⏳ Caricamento log...`, html`⏳ Loading the log...`);
  const content = await whileBusy(readAuditLog(store), loading, title, '📜').then(
    (entries) =>
      entries.length
        ? html`<ul class="list audit-log">${entries.map(card)}</ul>`
        : html`${spoken('Nessuna azione registrata per', 'No action recorded for')} <strong>${store}</strong>.`,
    (error) => html`${spoken('Errore lettura log', 'The log could not be read')}: ${reasonOf(error)}`,
  );
  await showCustomAlert(content, title, '📜', spoken('INDIETRO', 'BACK'));
  operations.openTechPanel();
}

const card = ({ action = '', timestamp, details, user }: AuditEntry) => html`
  <li class=${toneOf(action)}>
    <p class="toolbar">
      <span class="chip ${toneOf(action)}">${action}</span>
      <span class="muted small">
        ${timestamp ? `${dayAndMonthText(timestamp)}, ${timeText(timestamp)}` : spoken('N/D', 'N/A')}
      </span>
    </p>
    <p>${details}</p>
    <p class="muted small">👤 ${user}</p>
  </li>
`;

const toneOf = (action: string) =>
  action.includes('DELETE') ? 'bad' : action.includes('EDIT') ? 'warn' : 'info';
