import { collection, doc } from 'firebase/firestore';
import { html } from 'lit-html';
import { db } from '../ground/database';
import { element, field } from '../ground/page';
import { inTime, NoAnswer } from '../ground/timeouts';
import { FormulaIsFull } from '../ordering/formulas';
import { OutOfStock } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { coverCharge } from '../ordering/service-options';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import { drawMenuWithNextOrder, takeOrder } from './bill-sheet';
import { chiudiModaleCarrelloCliente } from './cart';
import { settings } from './connection';
import { drawWith, redraw } from './drawing';
import { cartCost, getStatoAyceTavolo } from './formulas';
import { withoutSent } from './guest-order';
import { COLOURS, mostraAvvisoZelu, tellNoNetwork } from './notice';
import { canOrder } from './offer';
import { readTable } from './opening-record';
import { MIN_ONLINE_PAYMENT, payOnline } from './payment';
import { retryUntilSuccess } from './retry';
import {
  type Attempt,
  arrivedOf,
  HasArrived,
  OrderIsOver,
  type Stored,
  sendGuestOrder,
  TableIsClosed,
} from './sending-record';
import { inSendings } from './sending-size';
import { page } from './state';

/** Unanswered attempts to send dishes: the server may have received them or not. */
let lostAttempts: Attempt[] = [];

/** The total that the guest saw when sending, and the cover charge in it. */
let shown = { total: 0, covers: 0 };

/** Sends the cart to the kitchen. Dishes that arrive leave the cart, the others stay. */
export async function inviaOrdineDalTavolo() {
  const button = field<HTMLButtonElement>('btn-send-self-order');
  // Two taps may have waited while this module was loading: the second must not send the order again.
  if (button.disabled || !page.SELF_CART.length) return;
  if (!canOrder()) return tellNotTaken();
  if (page.MD_PREFS.richiedi_apertura_tavolo && !page.COMANDA_TAVOLO_ESISTENTE) return tellClosed();
  const label = button.textContent;
  button.textContent = '⏳ INVIO IN CUCINA...';
  button.disabled = true;
  const cost = cartCost();
  shown = { total: cost.total, covers: cost.covers.cost };
  try {
    const hasArrived = await checkLostAttempts();
    // The total has changed: the guest must check it before sending the rest.
    if (hasArrived && page.SELF_CART.length && isPaidOnline()) return tellArrived();
    await sendInParts();
    await complete();
  } catch (error) {
    console.warn(error);
    tellFailure(error as Error);
    if (lostAttempts.length) checkOnceOnline(button);
  } finally {
    redraw('cart bar', 'menu');
    button.textContent = label;
    button.disabled = false;
  }
}

const isPaidOnline = () => page.METODO_PAGAMENTO_SCELTO === 'stripe' && Boolean(page.MD_PREFS.stripe_pk);

async function sendInParts() {
  const parts = inSendings(page.SELF_CART, page.MD_MENU);
  for (const [place, cart] of parts.entries()) await send(cart, parts.slice(place + 1).flat());
}

/** Called once the whole order has arrived. Starts the online payment if the guest has chosen it. */
async function complete() {
  const arrived = page.ARRIVED;
  page.ARRIVED = [];
  chiudiModaleCarrelloCliente();
  if (isPaidOnline()) await pay(arrived);
  else tellSent();
}

// Called when the guest has removed all unsent dishes from the cart. If a part of the order has already reached the
// server, that part is now the whole order.
drawWith('rest of the order', () => {
  if (page.ARRIVED.length) complete();
});

/** Removes the dishes of a successful attempt from the cart, and adds them to those already ordered. */
function moveToOrdered({ cart, stored }: Attempt) {
  page.SELF_CART = withoutSent(page.SELF_CART, cart);
  page.ARRIVED = [...page.ARRIVED, stored!];
  drawMenuWithNextOrder();
  redraw('cart bar', 'menu');
}

/** Asks the server whether it has received the dishes of unanswered attempts. Returns `true` if it has received any. */
async function checkLostAttempts(): Promise<boolean> {
  if (!lostAttempts.length) return false;
  const arrived = await inTime(arrivedOf(lostAttempts, CURRENT_LOCALE, { sala: SALA_QR, tavolo: TAVOLO_QR }));
  // Two calls of this function may overlap: skip the orders that the other call has already handled.
  const news = arrived.filter((attempt) => lostAttempts.includes(attempt));
  lostAttempts = lostAttempts.filter((attempt) => !news.includes(attempt));
  for (const attempt of news) moveToOrdered(attempt);
  return news.length > 0;
}

/** Repeats `checkLostAttempts` until the server answers, and then tells the guest if dishes have arrived. */
async function checkOnceOnline(button: HTMLButtonElement) {
  const hasArrived = await retryUntilSuccess(checkLostAttempts, console.info);
  // If the button is disabled, the guest has pressed it again, and the order is being sent. That attempt reports the
  // result.
  if (!hasArrived || button.disabled) return;
  if (page.SELF_CART.length) tellArrived();
  else await complete();
}

async function send(cart: OrderLine[], later: OrderLine[]) {
  const table = { sala: SALA_QR, tavolo: TAVOLO_QR };
  const { MD_PREFS, METODO_PAGAMENTO_SCELTO: method } = page;
  const open =
    page.COMANDA_TAVOLO_ESISTENTE ?? (SALA_QR ? await inTime(readTable(CURRENT_LOCALE, table)) : null);
  const attempt: Attempt = { id: doc(collection(db, 'any')).id, cart };
  const sending = {
    ...table,
    cart,
    before: page.ARRIVED.flatMap(({ added }) => added),
    courses: page.ARRIVED.at(-1)?.courses,
    later,
    covers: page.COPERTI_TAVOLO,
    perCover: coverCharge(MD_PREFS, open),
    pickUp: MD_PREFS,
    method,
    seats: page.AYCE_POSTI_SCELTI,
    prices: Object.fromEntries(getStatoAyceTavolo().list.map(({ nome, prezzo }) => [nome, prezzo])),
  };
  const place = {
    store: CURRENT_LOCALE,
    company: page.NOME_AZIENDA,
    known: page.ARRIVED.at(-1)?.id ?? open?.id,
    mayOpen: !MD_PREFS.richiedi_apertura_tavolo,
    payment: method === 'stripe' ? 'PAGAMENTO STRIPE IN CORSO...' : 'DA PAGARE ALLA CASSA',
    lost: lostAttempts,
  };
  try {
    await sendGuestOrder(settings, sending, attempt, place);
    moveToOrdered(attempt);
  } catch (error) {
    if (isRefusal(error)) throw error;
    if (attempt.stored) lostAttempts = [...lostAttempts, attempt];
    await checkLostAttempts().catch(console.info);
    if (!page.ARRIVED.includes(attempt.stored!)) throw error;
  }
}

/** Whether the order was refused. After other errors, it may have arrived. */
const isRefusal = (error: unknown) =>
  error instanceof OutOfStock ||
  error instanceof FormulaIsFull ||
  error instanceof TableIsClosed ||
  error instanceof OrderIsOver ||
  isForbidden(error);

const isForbidden = (error: unknown) => (error as { code?: string }).code === 'permission-denied';

async function pay(stored: Stored[]) {
  const { total, covers } = shown;
  if (total < MIN_ONLINE_PAYMENT) return tellAdded();
  mostraAvvisoZelu(
    'Preparazione del pagamento sicuro in corso...',
    'Attendi un istante',
    '⏳',
    COLOURS.payment,
  );
  try {
    const isPaying = await payOnline({ order: stored.at(-1)!.id, sent: { stored, covers } }, 'Ordine');
    if (!isPaying) return tellAdded();
    // If the guest comes back from the payment page, an iPhone still shows this notice: close it.
    addEventListener('pageshow', () => element('btn-close-zelu-alert')?.click(), { once: true });
  } catch (error) {
    console.warn(error);
    mostraAvvisoZelu(
      "Impossibile avviare il pagamento online. L'ordine è stato inviato in cucina, potrai pagare alla cassa.",
      'Errore Pagamento',
      '⚠️',
      COLOURS.error,
    );
  }
}

const tellAdded = () =>
  mostraAvvisoZelu('I piatti aggiunti sono stati inviati in cucina correttamente!', 'Ordine Inviato', '✅');

const tellSent = () =>
  mostraAvvisoZelu(
    html`La cucina ha ricevuto la tua comanda.<br />A breve ti porteremo il riepilogo al tavolo. <strong>Buon appetito!</strong>`,
    'Ordine Inviato!',
    '🎉',
  );

/**
 * Tells the guest that the kitchen already has some of the dishes, and to check the rest of the cart before sending it.
 */
const tellArrived = () =>
  mostraAvvisoZelu(
    "I piatti che avevi già inviato sono arrivati in cucina e non sono più nel carrello. Controlla quello che resta, poi invia l'ordine.",
    'Piatti Già Arrivati',
    '✅',
    COLOURS.information,
  );

const tellClosed = () =>
  mostraAvvisoZelu(
    "Per inviare l'ordine dallo smartphone, attendi che il cameriere vi faccia accomodare e attivi il vostro tavolo!",
    'Tavolo Non Ancora Attivo',
    '🔒',
    COLOURS.limit,
  );

/** The staff have closed the bill. The cart stays, and now costs as much as a new order. */
function handleClosedBill({ order }: OrderIsOver) {
  page.ARRIVED = [];
  if (page.COMANDA_TAVOLO_ESISTENTE?.id === order) takeOrder(null);
  mostraAvvisoZelu(
    "Il conto del tavolo è stato chiuso proprio ora, e i piatti nel carrello non sono stati inviati. Se li vuoi ancora, controlla il totale e invia di nuovo l'ordine.",
    'Conto Già Chiuso',
    '🧾',
    COLOURS.limit,
  );
}

/** Shown if the store has switched off guest orders since the cart was filled, or the server refuses the order. */
const tellNotTaken = () =>
  mostraAvvisoZelu(
    'In questo momento il locale non può ricevere il tuo ordine dal telefono. Quello che vedi nel carrello non è stato inviato: chiedi a un cameriere.',
    'Ordine Non Inviato',
    '🔒',
    COLOURS.limit,
  );

const tellFull = ({ formula, part, left, covers }: FormulaIsFull) =>
  mostraAvvisoZelu(
    html`${
      covers === undefined
        ? html`Nel frattempo il tavolo ha ordinato altro da <strong>${formula}</strong>`
        : html`Il tavolo ha <strong>${covers} coperti</strong> per tutte le formule. <strong>${formula}</strong>`
    }: ${part === 'food' ? 'piatti rimasti per questo giro' : 'bibite incluse rimaste'}: <strong>${left}</strong>. Aumenta i partecipanti della formula o riduci la quantità nel carrello.`,
    part === 'food' ? 'Limite Giro Raggiunto' : 'Limite Bibite 1° Giro',
    '♾️',
    COLOURS.limit,
  );

function tellFailure(error: Error) {
  if (error instanceof HasArrived) return page.SELF_CART.length ? tellArrived() : complete();
  if (error instanceof OrderIsOver) return handleClosedBill(error);
  if (error instanceof TableIsClosed) return tellClosed();
  if (error instanceof FormulaIsFull) return tellFull(error);
  if (isForbidden(error)) return tellNotTaken();
  if (!(error instanceof OutOfStock))
    return tellNoNetwork(error instanceof NoAnswer ? new Error('nessuna risposta') : error);
  const { dish, left } = error;
  if (left === null)
    mostraAvvisoZelu(
      html`Spiacenti, <strong>"${dish}"</strong> è appena terminato.`,
      'Piatto Esaurito',
      '🛑',
      COLOURS.error,
    );
  else
    mostraAvvisoZelu(
      html`Sono rimaste solo <strong>${left} porzioni</strong> di "${dish}". Riduci la quantità nel carrello.`,
      'Scorte Insufficienti',
      '⚠️',
      COLOURS.limit,
    );
}
