import { html, render } from 'lit-html';
import type { RegisterView } from '../../frame/subsystem';
import { follow } from '../../ground/listeners';
import { element } from '../../ground/page';
import { onceAnswered } from '../../ground/reading';
import { during, select } from '../../ground/selection';
import { openStore } from '../../ground/state';
import { registerPeriod } from '../../register/period';
import { recordOrigin } from '../../register/record-origin';
import { registerRecords } from '../../register/register-record';
import { dateText, timeText } from '../../shell/dates';
import { spoken, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import type { BuffetRecord } from './exposure-record';

/** Shows what was withdrawn from the open store's buffet in the period that the user has chosen in the register. */
export function loadRegistroBuffet() {
  const store = openStore();
  if (!store) return;
  const { from, to } = registerPeriod();
  show(
    html`<p class="empty">📡 ${spoken('Sincronizzazione registro buffet...', 'Getting the buffet register...')}</p>`,
  );
  follow(
    'unsubBuffetHistory',
    select({
      from: registerRecords<BuffetRecord>(),
      where: [['locale', '==', store], ['type', '==', 'buffet'], ...during(from.getTime(), to.getTime())],
      orderBy: [['timestamp', 'desc']],
    }),
    onceAnswered(({ docs }) =>
      show(
        listed(
          docs,
          (document) => withdrawn(document.data()),
          spoken(
            'Nessuna esposizione buffet registrata nel periodo.',
            'No buffet displays recorded in this period.',
          ),
          'records',
        ),
      ),
    ),
    () => show(html`<p class="notice bad">${text('js_err_sincro_riprova')}</p>`),
  );
}

const show = (content: unknown) => render(content, element('buffet-records')!);

const withdrawn = (record: BuffetRecord) => {
  const { sign, tone } = outcomeOf(record.esito.toUpperCase());
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>🥐 ${record.prodotto}</strong></p>
      <p class="record-details">${record.dettagli || spoken('Nessun dettaglio extra.', 'No further details.')}</p>
      <p class="record-outcome"><span class="chip ${tone}">${sign} ${record.esito.toUpperCase()}</span></p>
      ${recordOrigin(`📅 ${dateText(record.timestamp)} - ${timeText(record.timestamp)}`, record.operatore || 'Op.')}
    </li>
  `;
};

function outcomeOf(action: string) {
  if (action.includes('SMALTITO') || action.includes('WASTE')) return { sign: '🗑️', tone: 'bad' };
  if (action.includes('ABBATTUTO')) return { sign: '❄️', tone: 'info' };
  if (action.includes('RESO IN FRIGO')) return { sign: '🧊', tone: 'info' };
  return { sign: '✅', tone: 'ok' };
}

/** The register's tab with withdrawn buffet products, and what was done with them. */
export const buffetView: RegisterView = {
  id: 'buffet',
  tab: { id: 'btn-reg-buffet', icon: '🥐', name: 'reg_tab_buffet' },
  content: html`<div id="buffet-records"></div>`,
  ofPeriod: true,
  load: loadRegistroBuffet,
};
