import { html } from 'lit-html';
import { field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { FormulaIsFull, type FormulaState } from '../../ordering/formulas';
import { OutOfStock } from '../../ordering/menu';
import { courseOf, isCourseCalled, isTakeaway } from '../../ordering/order';
import { ChangedTwice, namesOf } from '../../ordering/sending';
import { printSlips } from '../../printing/print-routing';
import { operatorName } from '../../register/register-record';
import { isOutcomeUnknown, showCustomAlert, showCustomConfirm } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { OrderIsClosed, waitForArrival } from '../order-record';
import { chiudiModaleComanda } from './closing';
import { entered } from './draft';
import {
  compareWith,
  continueAsNewOrder,
  entry,
  entryChanged,
  isClosedElsewhere,
  isTakeawayEntry,
  orderAtTable,
  renewSubmissionNumber,
  submissionNumber,
} from './entry';
import { refuseConflictingChange, refuseFullFormula } from './refusals';
import { type Sent, sendOrder, TableIsTaken, type Target } from './sending-record';
import { forgetTakeaway, takeawayFields, takeawayPayment } from './takeaway-values';
import { forgetUnconfirmedOrder, type Printout, unconfirmedOrder } from './unconfirmed-order';

/** Whether an order is being sent. Meanwhile, the dialog is locked. */
export let isSending = false;

/** Sends the changes, and closes the dialog once they are stored. */
export async function inviaComanda() {
  const store = openStore();
  if (store && !isSending && (await confirmSending()))
    await send(store, isClosedElsewhere ? 'nobody' : 'the same guests');
}

async function send(store: string, joins: Target['joins']) {
  const sent: Sent[] = [];
  setSending(true);
  try {
    await sendAll(store, entered().formulas, sent, joins);
    setSending(false);
    if (store !== openStore()) return;
    forgetTakeaway();
    entry._AYCE_POS_SESSION_KEY = '';
    chiudiModaleComanda(true);
  } catch (error) {
    setSending(false);
    if (error instanceof TableIsTaken) {
      if (await confirmNewGuests()) await send(store, 'new guests');
    } else showSendingError(error as Error);
  }
  await print(store, sent);
  for (const one of sent) await warnOfLaterCourse(store, one);
}

const confirmNewGuests = () =>
  showCustomConfirm(
    spoken(
      html`A questo tavolo ora c'è l'ordine di altri clienti. Aggiungere questi piatti al loro conto?`,
      html`Other guests have an order at this table now. Put these dishes on their bill?`,
    ),
    spoken('Tavolo Occupato', 'The table is taken'),
    '👥',
    spoken('Sì, al loro conto', 'Yes, on their bill'),
    spoken('No, aspetta', 'No, wait'),
  );

/**
 * Warns that dishes are served with a later course, because the kitchen had just finished the course for which they
 * were ordered.
 */
function warnOfLaterCourse(store: string, { order, moved }: Printout) {
  const [first] = moved;
  // A takeaway is not served in courses.
  if (!first || isTakeaway(order) || store !== openStore()) return;
  const course = courseOf(first);
  const isCalled = isCourseCalled(order, course);
  return showCustomAlert(
    spoken(
      html`La cucina aveva appena finito la portata: <b>${namesOf(moved)}</b> esce con la portata ${course}${isCalled ? '' : ', che aspetta "🔔 CHIAMA"'}.`,
      html`The kitchen had just finished the course: <b>${namesOf(moved)}</b> comes with course ${course}${isCalled ? '' : ', which waits for "🔔 CALL COURSE"'}.`,
    ),
    `${order.tavolo} - ${order.sala}`,
    '🍳',
  );
}

let checkedMark: string | undefined;

/**
 * Checks whether the server has stored an unconfirmed order. If so, tells the user, and prints the remaining tickets.
 */
export async function checkUnconfirmedOrder() {
  const lost = unconfirmedOrder();
  if (!lost || lost.store !== openStore() || lost.mark === checkedMark) return;
  checkedMark = lost.mark;
  const found = lost.tries[(await waitForArrival(lost.store, lost.mark)) ?? -1];
  checkedMark = undefined;
  if (lost.store !== openStore()) return;
  forgetUnconfirmedOrder(lost.mark);
  if (!found) return;
  const { sala, tavolo } = found.order;
  showCustomAlert(
    spoken(
      html`L'ordine di ${tavolo} (${sala}), inviato senza risposta, è arrivato: la cucina lo prepara.`,
      html`The order for ${tavolo} (${sala}), sent without an answer, has arrived: the kitchen is preparing it.`,
    ),
    spoken('Ordine Arrivato', 'The order has arrived'),
    '🔔',
  );
  await print(lost.store, [found]);
  await warnOfLaterCourse(lost.store, found);
}

function setSending(isAtWork: boolean) {
  isSending = isAtWork;
  field('presa-comanda').inert = isAtWork;
  entryChanged();
}

/** Sends the order. If an earlier attempt turns out to be stored, sends the later changes in a second step. */
async function sendAll(store: string, formulas: FormulaState[], done: Sent[], joins: Target['joins']) {
  const sending = {
    ...entered(formulas),
    operatore: operatorName() || 'Cameriere',
    customer: entry.ID_COMANDA_ATTUALE ? takeawayPayment() : takeawayFields(),
  };
  const sent = await sendOrder(store, sending, {
    id: entry.ID_COMANDA_ATTUALE,
    seen: orderAtTable()?.id,
    number: submissionNumber,
    joins,
  });
  renewSubmissionNumber();
  forgetUnconfirmedOrder();
  done.push(sent);
  if (sent.sending === sending) return;
  entry.ID_COMANDA_ATTUALE = sent.id;
  compareWith(sent.sending);
  await sendAll(store, formulas, done, joins);
}

/** Prints the remaining tickets. If that fails, the order is still stored. */
async function print(store: string, sent: Printout[]) {
  for (const { unprinted, order } of sent) await printSlips(store, order, unprinted);
}

/** Whether to send the order. Asks first if a new order without dishes would only open the table. */
async function confirmSending() {
  if (entry.CARRELLO_COMANDA.length || (!isTakeawayEntry() && entry.ID_COMANDA_ATTUALE)) return true;
  if (!isTakeawayEntry()) {
    const { TAVOLO_ATTUALE: table, COPERTI_ATTUALI: covers } = entry;
    return showCustomConfirm(
      spoken(
        html`Vuoi aprire e attivare il Tavolo ${table} con ${covers} coperti (senza piatti) per abilitare l'ordine da QR Code ai clienti?`,
        html`Open table ${table} for ${covers} (no dishes yet), so that the guests can order by QR code?`,
      ),
      spoken('Attiva Tavolo per QR Code 🔓', 'Open the table for QR code 🔓'),
    );
  }
  showCustomAlert(
    spoken(
      html`Aggiungi dei piatti al carrello prima di inviare l'ordine.`,
      html`Add dishes before you send the order.`,
    ),
    spoken('Carrello Vuoto', 'Nothing to send'),
  );
  return false;
}

function showSendingError(error: Error) {
  if (error instanceof OutOfStock) return showShortage(error);
  if (error instanceof FormulaIsFull) return refuseFullFormula(error);
  if (error instanceof ChangedTwice) return refuseConflictingChange(error);
  if (error instanceof OrderIsClosed) {
    continueAsNewOrder();
    const hasCovers = isTakeawayEntry() || entry.COPERTI_ATTUALI > 0;
    return showCustomAlert(
      spoken(
        html`Un collega ha chiuso questo ordine nel frattempo. Qui restano i piatti non ancora inviati: con INVIA aprono un nuovo ordine${hasCovers ? '' : ', senza coperti'}.`,
        html`A colleague has closed this order meanwhile. What was not sent yet is still here: SEND opens a new order with it${hasCovers ? '' : ', without covers'}.`,
      ),
      spoken('Ordine Chiuso', 'Order closed'),
    );
  }
  console.warn(error);
  if (isOutcomeUnknown(error))
    return showCustomAlert(
      spoken(
        html`Il server non ha ancora risposto: l'ordine può essere già arrivato. Premi di nuovo INVIA, conta una volta sola.`,
        html`The server has not answered yet: the order may have arrived. Press SEND again, it counts once.`,
      ),
      spoken('Non si sa ancora', 'Not known yet'),
      '⏳',
    );
  return showCustomAlert(
    spoken(
      html`Errore di connessione durante l'invio. Riprova.`,
      html`No connection while sending. Try again.`,
    ),
    spoken('Errore di Rete', 'Network error'),
    '❌',
  );
}

const showShortage = ({ dish, left }: OutOfStock) =>
  left === null
    ? showCustomAlert(
        spoken(
          html`Un collega ha appena esaurito la scorta di "${dish}". Rimuovilo dal carrello per poter inviare l'ordine.`,
          html`A colleague has just sold the last "${dish}". Remove it to send the order.`,
        ),
        spoken('Prodotto Terminato!', 'Sold out!'),
        '🛑',
      )
    : showCustomAlert(
        spoken(
          html`Troppo tardi! Sono rimaste solo ${left} porzioni di "${dish}". Riduci la quantità per inviare l'ordine.`,
          html`Too late! Only ${left} of "${dish}" left. Reduce the quantity to send the order.`,
        ),
        spoken('Scorte Insufficienti', 'Not enough left'),
        '⚠️',
      );
