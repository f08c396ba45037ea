import { html } from 'lit-html';
import { auth } from '../../ground/cloud';
import { operations } from '../../ground/operations';
import { field, isDisplayed } from '../../ground/page';
import { operatorName } from '../../register/register-record';
import { _resetSysModal, showCustomAlert, showFailure } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { utcDay } from '../../workflow/checklist-record';
import { AlreadyJustified, justifyInRegister } from '../../workflow/lost-phase-record';
import type { GroupRecord } from './group-record';

/**
 * The reasons for missed phases that the user has typed but not saved, by record. The form shows a reason again when the
 * user reopens the record.
 */
const unsaved = new Map<string, string>();

/** Whether a missed phase has a reason that is not saved yet. */
export const isReasonUnsaved = () => [...unsaved.values()].some((reason) => reason.trim() !== '');

const fieldOf = (id: string) => `giustifica-sa-${id}`;

/** The form in which the head office enters why a phase was not done. */
export const justificationForm = ({ docId, fase = '', data_str, timestamp, locale }: GroupRecord) => html`
  <section class="notice warn stack">
    <h4>⚠️ ${spoken('AZIONE RICHIESTA: Giustifica Fase Persa', 'ACTION REQUIRED: Justify the Missed Phase')}</h4>
    <p>
      ${spoken(
        "Il sistema ha rilevato che questa fase non è stata eseguita. Inserisci una motivazione per giustificare l'assenza e firmare il registro.",
        'The system has found that this phase was not done. Enter a reason to justify it and sign the register.',
      )}
    </p>
    <textarea
      id=${fieldOf(docId)}
      rows="3"
      aria-label=${spoken('Motivazione', 'Reason')}
      placeholder=${spoken('Scrivi la motivazione (es. Chiusura anticipata)...', 'Write the reason (e.g. closed early)...')}
      .value=${unsaved.get(docId) ?? ''}
      @input=${({ target }: Event) => unsaved.set(docId, (target as HTMLTextAreaElement).value)}
    ></textarea>
    <button
      id="btn-giustifica-sa"
      type="button"
      class="btn"
      @click=${() => salvaGiustificazioneSA(docId, fase, data_str || utcDay(new Date(timestamp)), locale)}
    >
      ${spoken('✍️ Firma e Giustifica nel Registro', '✍️ Sign and Justify in the Register')}
    </button>
  </section>
`;

/** Justifies a missed phase with the reason in the record's form. */
export async function salvaGiustificazioneSA(id: string, phase: string, date: string, store: string) {
  const reason = field<HTMLTextAreaElement>(fieldOf(id))?.value.trim();
  // Only one dialog can be open: close the record before showing a message, unless the user has closed it already.
  const closeRecord = () => field(fieldOf(id)) && _resetSysModal();
  if (!reason) {
    closeRecord();
    return showCustomAlert(
      spoken(html`Inserisci una motivazione valida.`, html`Enter a valid reason.`),
      spoken('Attenzione', 'Attention'),
      '⚠️',
    );
  }
  if (!auth.currentUser) return;
  const record = { id, store, phase, day: date.split(' ')[0]! };
  const isSaved = await save({
    button: 'btn-giustifica-sa',
    write: () => justifyInRegister(record, reason, operatorName()),
    failed(error) {
      closeRecord();
      if (error instanceof AlreadyJustified) {
        unsaved.delete(id);
        reload();
      }
      return showFailure(spoken('Errore: ', 'Error: '), error, spoken('Errore', 'Error'), '❌');
    },
  });
  if (!isSaved) return;
  unsaved.delete(id);
  closeRecord();
  showCustomAlert(
    spoken(
      html`Fase giustificata con successo. Il PDF è ora aggiornato.`,
      html`The phase has been justified. The PDF is now up to date.`,
    ),
    spoken('Operazione Eseguita', 'Done'),
    '✅',
  );
  reload();
}

/** Reloads the list, unless the user has left it meanwhile. */
const reload = () => isDisplayed('sa-register-controls') && operations.loadGlobalRegister();
