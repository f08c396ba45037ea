import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { legalDateText } from '../shell/dates';
import {
  type Message,
  showCustomAlert,
  showCustomConfirm,
  showCustomPrompt,
  showFailure,
  showPassingAlert,
  whileBusy,
} from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { roleRecords } from '../shell/role-record';
import { save } from '../shell/saving';
import { Refused, type Step, takeStep } from './steps';
import { loadTickets } from './ticket-list';
import { TICKET_STATES, type Ticket } from './ticket-record';

/** The user and the time, as tickets store them. */
const signature = () => ({ email: auth.currentUser?.email ?? '', date: legalDateText(storeNow()) });

/**
 * Asks the user, and takes the ticket's next step with their answer. If the step is not saved, asks again with the same
 * answer, unless the step was refused.
 */
async function askAndTakeStep<Answer>(
  step: Step,
  ticket: string,
  ask: (before?: Answer) => Promise<Answer | null>,
  changeFor: (answer: Answer) => Partial<Ticket>,
  taken: (answer: Answer) => Promise<void>,
  before?: Answer,
): Promise<void> {
  const answer = await ask(before);
  if (answer === null) return;
  const change = changeFor(answer);
  let isUndecided = false;
  let failure: Error | undefined;
  const goOn = () =>
    failure instanceof Refused ? loadTickets() : askAndTakeStep(step, ticket, ask, changeFor, taken, answer);
  const saving = save({
    write: () => takeStep(step, ticket, change),
    empty: () => isUndecided && loadTickets(),
    failed(error) {
      failure = error;
      showFailure(text('js_errore'), error);
      if (isUndecided) goOn();
    },
  });
  if (await whileBusy(saving, text('js_salvataggio'), text('js_elaborazione'))) return taken(answer);
  isUndecided = !failure;
  if (!isUndecided) await goOn();
}

/** The e-mail addresses of the maintenance workers from the last query. */
export const listaManutentoriCache: string[] = [];

/**
 * Reads the workers from the server each time: nobody would see a job assigned to one who has left. If that fails,
 * returns the list that was read before.
 */
export async function getManutentoriList(): Promise<string[]> {
  try {
    const workers = select({ from: roleRecords(), where: [['role', '==', 'manutentore']] });
    const found = await readOnServer(workers);
    listaManutentoriCache.splice(0, Infinity, ...found.docs.map(({ id }) => id).sort());
  } catch (error) {
    console.warn('Errore recupero manutentori:', error);
  }
  return listaManutentoriCache;
}

/** The office takes a ticket over, or hands it to a maintenance worker. */
export async function takeChargeTicket(ticket: string) {
  await askAndTakeStep('takeCharge', ticket, askForCharge, chargeFields, async () => {
    if (listaManutentoriCache.length)
      await showPassingAlert(
        spoken(html`✅ Ticket aggiornato e preso in carico!`, html`✅ Ticket updated and accepted!`),
        spoken('Aggiornato', 'Updated'),
        '🛠️',
      );
    else await showPassingAlert(html`✅ ${text('js_ticket_preso')}`, text('js_aggiornato'), '🛠️');
    await loadTickets();
  });
}

interface Charge {
  /** The maintenance worker's e-mail, or empty if the office keeps the ticket. */
  worker: string;
  note: string;
}

async function askForCharge(before: Charge = { worker: '', note: '' }): Promise<Charge | null> {
  const workers = await whileBusy(getManutentoriList(), text('js_caricamento'), text('js_elaborazione'));
  if (workers.length) return askForWorker(workers, before);
  const note = await askForNote(text('js_prompt_presa_carico'), text('js_ph_presa_carico'), before.note);
  return note === null ? null : { worker: '', note };
}

async function askForWorker(workers: string[], before: Charge): Promise<Charge | null> {
  const charge = { ...before };
  const choose = ({ target }: Event) => {
    charge.worker = (target as HTMLSelectElement).value;
  };
  const write = ({ target }: Event) => {
    charge.note = (target as HTMLTextAreaElement).value;
  };
  const content = html`
    <div class="stack charge">
      <p>
        ${spoken(
          'Scegli il manutentore o il tecnico a cui affidare la risoluzione del guasto.',
          'Choose the maintenance worker or technician to fix the fault.',
        )}
      </p>
      <label class="field">
        <span>${spoken('Seleziona Tecnico:', 'Choose a technician:')}</span>
        <select @change=${choose}>
          <option value="">
            ${spoken('-- Prendi in carico tu (Senza assegnare) --', '-- Accept it yourself --')}
          </option>
          ${workers.map((worker) => html`<option value=${worker} ?selected=${worker === before.worker}>${worker}</option>`)}
        </select>
      </label>
      <label class="field">
        <span>${spoken('Note per il tecnico (Opzionale):', 'Notes for the technician (optional):')}</span>
        <textarea
          rows="2"
          placeholder=${spoken('Es. Controlla anche il tubo di scarico...', 'E.g. Check the drain pipe too...')}
          .value=${before.note}
          @input=${write}
        ></textarea>
      </label>
    </div>
  `;
  const title = spoken('Assegna Intervento', 'Assign the Job');
  return (await showCustomConfirm(content, title, '🔧')) ? charge : null;
}

/** The fields of the office's decision, with a standard note if the user has written none. */
function chargeFields({ worker, note }: Charge): Partial<Ticket> {
  const written =
    note || (listaManutentoriCache.length ? 'Nessuna nota aggiuntiva.' : text('js_presa_carico_std'));
  const { email, date } = signature();
  return {
    ...(worker
      ? { stato_ticket: TICKET_STATES.assigned, manutentore_assegnato: worker }
      : { stato_ticket: TICKET_STATES.inCharge }),
    operatore_presa_carico: email,
    data_presa_carico: date,
    note_presa_carico: worker
      ? `Intervento assegnato al tecnico: ${worker}. Note ufficio: ${written}`
      : written,
  };
}

const askForNote = (question: Message, placeholder: string, before?: string) =>
  showCustomPrompt(question, placeholder, text('js_inserimento_default'), '✏️', before);

/** The office says what has solved the problem, and closes the ticket for good. */
export async function closeTicket(ticket: string) {
  const ask = async (before?: string) => {
    const note = await askForNote(text('js_prompt_chiusura'), text('js_ph_chiusura'), before);
    if (note !== '') return note;
    await showCustomAlert(text('js_err_nota_obbligatoria'), text('js_attenzione'));
    return null;
  };
  const closed = (note: string) => {
    const { email, date } = signature();
    return {
      stato_ticket: TICKET_STATES.closed,
      operatore_chiusura: email,
      data_chiusura: date,
      note_chiusura: note,
    };
  };
  await askAndTakeStep('close', ticket, ask, closed, async () => {
    await showPassingAlert(html`🎉 ${text('js_ticket_chiuso')}`, text('js_ottimo_lavoro'), '🎉');
    await loadTickets();
  });
}

interface Verification {
  isSolved: boolean;
  note: string;
}

/** The store confirms the repair, or sends the ticket back to the office. */
export async function verifyLocalTicket(ticket: string) {
  await askAndTakeStep('verify', ticket, askWhetherSolved, verificationFields, async ({ isSolved }) => {
    if (isSolved)
      showPassingAlert(
        spoken(
          html`Conferma inviata all'ufficio per l'archiviazione definitiva.`,
          html`Your confirmation has been sent to head office, which archives the ticket.`,
        ),
        spoken('Successo', 'Success'),
        '✅',
      );
    else
      showPassingAlert(
        spoken(
          html`Segnalazione respinta. L'ufficio è stato avvisato.`,
          html`Repair rejected. Head office has been told.`,
        ),
        spoken('Attenzione', 'Warning'),
        '⚠️',
      );
    await loadTickets();
  });
}

async function askWhetherSolved(before?: Verification): Promise<Verification | null> {
  const isSolved =
    before?.isSolved ??
    (await showCustomConfirm(
      spoken(
        html`Il guasto è stato risolto correttamente dal tecnico?`,
        html`Has the technician solved the problem?`,
      ),
      spoken('Verifica Intervento', 'Check the Repair'),
      '🤔',
      spoken('Sì, funziona', 'Yes, it works'),
      spoken('No, non ancora', 'No, not yet'),
    ));
  const question = isSolved
    ? spoken(
        html`Ottimo! Aggiungi una nota di conferma (es. 'Tutto funzionante').`,
        html`Great! Add a note to confirm it (e.g. 'All working').`,
      )
    : spoken(
        html`Descrivi perché l'intervento NON è stato risolutivo:`,
        html`Describe why the repair has NOT solved the problem:`,
      );
  const note = await askForNote(question, spoken('Note Verifica', 'Notes on the check'), before?.note);
  return note === null ? null : { isSolved, note };
}

function verificationFields({ isSolved, note }: Verification): Partial<Ticket> {
  const { email, date } = signature();
  const written = note || (isSolved ? 'Intervento confermato dal locale.' : 'Intervento NON risolutivo.');
  return {
    stato_ticket: isSolved ? TICKET_STATES.verified : TICKET_STATES.inCharge,
    note_conferma_locale: isSolved ? written : `🔴 RIFIUTATO DAL LOCALE: ${written}`,
    operatore_conferma: email,
    data_conferma_locale: date,
  };
}
