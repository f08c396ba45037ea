import { html, nothing, render } from 'lit-html';
import type { RegisterView } from '../../frame/subsystem';
import { follow } from '../../ground/listeners';
import { element } from '../../ground/page';
import { isAnswer } from '../../ground/reading';
import { during, select } from '../../ground/selection';
import { openStore, state } from '../../ground/state';
import { registerPeriod } from '../../register/period';
import { recordOrigin } from '../../register/record-origin';
import { doneAt, operatorName } from '../../register/register-record';
import { recordedAt } from '../../shell/dates';
import { spoken, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { checklistsOf, type StoredChecklist } from '../checklist-record';
import { archivedPhase, failedChecks, outcomeOf } from './checklist-facts';

/** Shows the open store's signed and missed phases in the period that the user has chosen in the register. */
export function loadRegistroChecklist() {
  const store = openStore();
  if (!store) return;
  const { from, to } = registerPeriod();
  show(html`<p class="empty">📡 ${text('js_sincro_check')}</p>`);
  follow(
    'unsubRegistroChecklist',
    select({
      from: checklistsOf(store),
      where: during(from, to),
      orderBy: [['timestamp', 'desc']],
    }),
    (found) =>
      show(
        isAnswer(found)
          ? listed(
              found.docs,
              (document) => phaseRow(document.data()),
              text('js_nessuna_check_periodo'),
              'records',
            )
          : html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`,
      ),
    () => show(html`<p class="notice bad">${text('js_err_sincro_riprova')}</p>`),
  );
}

const show = (content: unknown) => render(content, element('checklist-records')!);

const phaseRow = (record: StoredChecklist) => {
  const [outcome, tone] = outcomeOf(record);
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>${archivedPhase(record.fase, state.CURRENT_LOCALE_TYPE === 'rooms')}</strong></p>
      <p class="record-outcome"><span class="chip ${tone}">${outcome}</span></p>
      ${recordOrigin(`📅 ${recordedAt(doneAt(record), record.data_stringa)}`, operatorName(record.email) || text('js_operatore'))}
      ${record.is_lost ? lostPhase(record) : signedPhase(record)}
    </li>
  `;
};

const lostPhase = ({ giustificata, giustificata_da, giustificazione_note }: StoredChecklist) =>
  giustificata
    ? html`
        <p class="record-more">
          <b>${spoken('Giustificata da', 'Justified by')} ${giustificata_da}:</b> "${giustificazione_note}"
        </p>
      `
    : html`
        <p class="record-more">
          <b>⚠️ ${spoken('FASE NON ESEGUITA', 'PHASE NOT DONE')}</b><br />
          ${spoken(
            "In attesa di giustificazione da parte dell'Amministrazione.",
            'Waiting for head office to justify it.',
          )}
        </p>
      `;

const signedPhase = (record: StoredChecklist) => {
  const failed = failedChecks(record);
  return html`
    ${failed.map(
      ({ check, reason }) => html`
        <p class="record-more"><b>⚠️ NO</b> - ${check}<br />${text('js_motivo')} ${reason}</p>
      `,
    )}
    ${record.note ? html`<p class="record-more"><b>${text('js_note_turno')}</b> ${record.note}</p>` : nothing}
    ${failed.length || record.note ? nothing : html`<p class="record-more">✅ ${text('js_controlli_conformi')}</p>`}
  `;
};

/** The register's tab with a store's signed and missed phases, and the checks that failed. */
export const checklistView: RegisterView = {
  id: 'checklist',
  tab: { id: 'btn-reg-check', icon: '✅', name: 'reg_tab_checklist' },
  content: html`<div id="checklist-records"></div>`,
  ofPeriod: true,
  load: loadRegistroChecklist,
};
