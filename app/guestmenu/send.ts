import { collection, doc } from 'firebase/firestore';
import { html } from 'lit-html';
import { db } from '../ground/database';
import { field } from '../ground/page';
import { inTime, NoAnswer } from '../ground/silence';
import { FormulaIsFull } from '../ordering/formulas';
import { OutOfStock } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { coverCharge } from '../ordering/service-options';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import { drawMenuWithNextOrder } from './bill-sheet';
import { chiudiModaleCarrelloCliente } from './cart';
import { settings } from './connection';
import { redraw } from './drawing';
import { cartCost, getStatoAyceTavolo } from './formulas';
import { inSendings, withoutSent } from './guest-order';
import { COLOURS, mostraAvvisoZelu, tellNoNetwork } from './notice';
import { canOrder } from './offer';
import { readTable } from './opening-record';
import { LEAST_ONLINE, payOnline } from './payment';
import { type Attempt, type Stored, sendGuestOrder, TableIsClosed } from './sending-record';
import { page } from './state';

/** Attempts that got no answer. They may have arrived, and then they are not sent again. */
let lost: Attempt[] = [];

/** Sends the cart to the kitchen. Either all of it arrives, or the cart stays as it is. */
export async function inviaOrdineDalTavolo() {
  const button = field<HTMLButtonElement>('btn-send-self-order');
  // Two taps may have waited together for this code to come.
  if (button.disabled || !page.SELF_CART.length) return;
  if (!canOrder()) return tellNotTaken();
  if (page.MD_PREFS.richiedi_apertura_tavolo && !page.COMANDA_TAVOLO_ESISTENTE) return tellClosed();
  const label = button.textContent;
  button.textContent = '⏳ INVIO IN CUCINA...';
  button.disabled = true;
  const method = page.METODO_PAGAMENTO_SCELTO;
  const cost = cartCost();
  try {
    const stored: Stored[] = [];
    for (const lines of inSendings(page.SELF_CART, page.MD_MENU)) {
      stored.push(...(await send(lines)));
      page.SELF_CART = withoutSent(page.SELF_CART, lines);
      drawMenuWithNextOrder();
    }
    chiudiModaleCarrelloCliente();
    if (method === 'stripe' && page.MD_PREFS.stripe_pk) await pay(stored, cost);
    else tellSent();
  } catch (error) {
    console.warn(error);
    tellFailure(error as Error);
  } finally {
    redraw('cart bar', 'menu');
    button.textContent = label;
    button.disabled = false;
  }
}

async function send(cart: OrderLine[]): Promise<Stored[]> {
  const table = { sala: SALA_QR, tavolo: TAVOLO_QR };
  const { MD_PREFS, METODO_PAGAMENTO_SCELTO: method } = page;
  const open =
    page.COMANDA_TAVOLO_ESISTENTE ?? (SALA_QR ? await inTime(readTable(CURRENT_LOCALE, table)) : null);
  const attempt: Attempt = { id: doc(collection(db, 'any')).id, cart };
  const sending = {
    ...table,
    cart,
    covers: page.COPERTI_TAVOLO,
    perCover: coverCharge(MD_PREFS),
    method,
    seats: page.AYCE_POSTI_SCELTI,
    prices: Object.fromEntries(getStatoAyceTavolo().list.map(({ nome, prezzo }) => [nome, prezzo])),
  };
  const place = {
    store: CURRENT_LOCALE,
    company: page.NOME_AZIENDA,
    known: open?.id,
    mayOpen: !MD_PREFS.richiedi_apertura_tavolo,
    payment: method === 'stripe' ? 'PAGAMENTO STRIPE IN CORSO...' : 'DA PAGARE ALLA CASSA',
    lost,
  };
  try {
    const stored = await sendGuestOrder(settings, sending, attempt, place);
    lost = [];
    return stored;
  } catch (error) {
    if (attempt.stored && !isRefusal(error)) lost = [...lost, attempt];
    throw error;
  }
}

/** Whether the server has said no. Anything else may be an answer that was lost. */
const isRefusal = (error: unknown) =>
  error instanceof OutOfStock ||
  error instanceof FormulaIsFull ||
  error instanceof TableIsClosed ||
  isForbidden(error);

const isForbidden = (error: unknown) => (error as { code?: string }).code === 'permission-denied';

async function pay(stored: Stored[], { total, covers }: ReturnType<typeof cartCost>) {
  if (total < LEAST_ONLINE) return tellAdded();
  mostraAvvisoZelu(
    'Preparazione del pagamento sicuro in corso...',
    'Attendi un istante',
    '⏳',
    COLOURS.payment,
  );
  try {
    const isPaying = await payOnline(
      { order: stored.at(-1)!.id, sent: { stored, covers: covers.cost } },
      'Ordine',
    );
    if (!isPaying) tellAdded();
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

const tellClosed = () =>
  mostraAvvisoZelu(
    "Per inviare l'ordine dallo smartphone, attendi che il cameriere vi faccia accomodare e attivi il vostro tavolo!",
    'Tavolo Non Ancora Attivo',
    '🔒',
    COLOURS.limit,
  );

/** The store has ended the orders by phone since the cart was filled, or has as many as it can take. */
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
        : html`Il tavolo ha <strong>${covers} coperti</strong> per tutte le formule. Da <strong>${formula}</strong>`
    }: ${part === 'food' ? 'Food rimasti per questo giro' : 'bibite incluse rimaste'}: <strong>${left}</strong>. Aumenta i partecipanti della formula o riduci la quantità nel carrello.`,
    part === 'food' ? 'Limite Giro Raggiunto' : 'Limite Bibite 1° Giro',
    '♾️',
    COLOURS.limit,
  );

function tellFailure(error: Error) {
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
