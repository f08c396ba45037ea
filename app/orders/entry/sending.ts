import { html } from 'lit-html';
import { field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { FormulaIsFull, type FormulaState } from '../../ordering/formulas';
import { OutOfStock } from '../../ordering/menu';
import { courseOf, isCourseCalled, isTakeaway } from '../../ordering/order';
import { ChangedTwice, namesOf } from '../../ordering/sending';
import { printSlips } from '../../printing/print-routing';
import { operatorName } from '../../register/register-record';
import { isUndecided, showCustomAlert, showCustomConfirm } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { arrivedInTheEnd, OrderIsClosed } from '../order-record';
import { chiudiModaleComanda } from './closing';
import { entered } from './draft';
import {
  beginAnew,
  compareWith,
  entry,
  entryChanged,
  isLeftOver,
  isTakeawayEntry,
  numberAnew,
  orderAtTable,
  sendingNumber,
} from './entry';
import { forgetOnItsWay, onItsWay, type Printout } from './on-its-way';
import { refuseSecondChange, refuseTogether } from './refusals';
import { type Sent, sendOrder, TableIsTaken, type Target } from './sending-record';
import { forgetTakeaway, takeawayFields, takeawayPayment } from './takeaway-values';

/** While an order is on its way nothing is added to it. */
export let isSending = false;

/** Sends what has been changed, and leaves the table. */
export async function inviaComanda() {
  const store = openStore();
  if (store && !isSending && (await maySend())) await send(store, isLeftOver ? 'nobody' : 'the same guests');
}

async function send(store: string, joins: Target['joins']) {
  const sent: Sent[] = [];
  works(true);
  try {
    await sendAll(store, entered().formulas, sent, joins);
    works(false);
    if (store !== openStore()) return;
    forgetTakeaway();
    entry._AYCE_POS_SESSION_KEY = '';
    chiudiModaleComanda(true);
  } catch (error) {
    works(false);
    if (error instanceof TableIsTaken) {
      if (await isMeantForNewGuests()) await send(store, 'new guests');
    } else tellWhyNot(error as Error);
  }
  await print(store, sent);
  for (const one of sent) await tellOfNextCourse(store, one);
}

const isMeantForNewGuests = () =>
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

/** A station has finished a course while dishes were added to it: they come with the next one. */
function tellOfNextCourse(store: string, { order, moved }: Printout) {
  const [first] = moved;
  // What customers fetch is made in one go.
  if (!first || isTakeaway(order) || store !== openStore()) return;
  const course = courseOf(first);
  const isCalled = isCourseCalled(order, course);
  return showCustomAlert(
    spoken(
      html`La cucina aveva appena finito la portata: <b>${namesOf(moved)}</b> esce con la portata ${course}${isCalled ? '' : ', che aspetta "🔔 CHIAMA"'}.`,
      html`The kitchen had just finished the course: <b>${namesOf(moved)}</b> comes with course ${course}${isCalled ? '' : ', which waits for "🔔 CALL"'}.`,
    ),
    `${order.tavolo} - ${order.sala}`,
    '🍳',
  );
}

let lookingFor: string | undefined;

/**
 * Whoever leaves the order or starts the page anew after a sending without an answer takes it for lost. Where it has
 * arrived, that is told, and what did not go with it is printed.
 */
export async function lookForLost() {
  const lost = onItsWay();
  if (!lost || lost.store !== openStore() || lost.mark === lookingFor) return;
  lookingFor = lost.mark;
  const found = lost.tries[(await arrivedInTheEnd(lost.store, lost.mark)) ?? -1];
  lookingFor = undefined;
  if (lost.store !== openStore()) return;
  forgetOnItsWay(lost.mark);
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
  await tellOfNextCourse(lost.store, found);
}

function works(isAtWork: boolean) {
  isSending = isAtWork;
  field('presa-comanda').inert = isAtWork;
  entryChanged();
}

/**
 * An earlier try without an answer may have arrived after all, with what was in the cart then. What has been changed
 * since is sent after it.
 */
async function sendAll(store: string, formulas: FormulaState[], done: Sent[], joins: Target['joins']) {
  const sending = {
    ...entered(formulas),
    operatore: operatorName() || 'Cameriere',
    customer: entry.ID_COMANDA_ATTUALE ? takeawayPayment() : takeawayFields(),
  };
  const sent = await sendOrder(store, sending, {
    id: entry.ID_COMANDA_ATTUALE,
    seen: orderAtTable()?.id,
    number: sendingNumber,
    joins,
  });
  numberAnew();
  forgetOnItsWay();
  done.push(sent);
  if (sent.sending === sending) return;
  entry.ID_COMANDA_ATTUALE = sent.id;
  compareWith(sent.sending);
  await sendAll(store, formulas, done, joins);
}

/** What is printed fails by itself: the order is stored. */
async function print(store: string, sent: Printout[]) {
  for (const { unprinted, order } of sent) await printSlips(store, order, unprinted);
}

/**
 * An empty order opens a free table, so that its guests may order from their phones. An open table may lose its only dish, or
 * change its covers before it has one.
 */
async function maySend() {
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

function tellWhyNot(error: Error) {
  if (error instanceof OutOfStock) return tellWhatIsShort(error);
  if (error instanceof FormulaIsFull) return refuseTogether(error);
  if (error instanceof ChangedTwice) return refuseSecondChange(error);
  if (error instanceof OrderIsClosed) {
    beginAnew();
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
  if (isUndecided(error))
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

const tellWhatIsShort = ({ dish, left }: OutOfStock) =>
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
