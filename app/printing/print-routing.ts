import type { Transaction } from 'firebase/firestore';
import { html, nothing } from 'lit-html';
import { storeNow } from '../ground/clock';
import { openStore } from '../ground/state';
import { inTime, NoAnswer, pause } from '../ground/timeouts';
import { failIfFullAndOffline, isSaved } from '../ground/writing';
import { knownMenu } from '../menu/menu-record';
import type { Category } from '../ordering/menu';
import type { Order } from '../ordering/order';
import type { Slip, SlipLine } from '../ordering/sending';
import { encoded, type Printer, tillPrinter } from '../ordering/tickets';
import { dateAndTimeText } from '../shell/dates';
import { isOutcomeUnknown, showCustomAlert } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { canReachPrinters, sendToPrinter } from '../shell/printer';
import { billTicket } from './bill-ticket';
import { courseCallTicket, kitchenTicket } from './kitchen-tickets';
import type { PrintJob, TicketKind } from './print-job';
import { billJob, stationJobs } from './print-jobs';
import { wayToPrint } from './print-mode';
import { isPrinter, knownPrinters } from './printer-record';
import { queueTicket, queueWithin } from './queue-record';

/** Pause between two tickets, in ms: the Android app is slow to close its connection to the printer. */
const TICKET_PAUSE = 300;

const isForCustomer = (kind: TicketKind) => kind === 'preconto' || kind === 'comanda_cliente';

/**
 * Prints kitchen tickets at their stations, and a bill or a customer's ticket at the till, in this device's print mode.
 * `note` is a `TicketNote` as JSON text. Never rejects: it shows errors itself.
 */
export async function smistaStampaFisica(
  lines: SlipLine[],
  sala: string,
  tavolo: string,
  operatore: string,
  note = '',
  type: TicketKind = 'comanda',
): Promise<void> {
  const mode = wayToPrint();
  const store = openStore();
  if (!store || !mode) return console.info('Nothing is printed from this device.');
  try {
    const data = dateAndTimeText(+storeNow(), 'it');
    const [printers, menu] = await Promise.all([
      knownPrinters(),
      isForCustomer(type) ? [] : knownMenu(store),
    ]);
    const header = { sala, tavolo, data, operatore, note };
    if (!printers.length)
      return tell(
        spoken(html`Nessuna stampante configurata nel locale!`, html`The store has no printer yet!`),
        text('js_attenzione'),
      );
    if (!isForCustomer(type)) {
      const jobs = stationJobs({ type, header, lines }, printers, menu);
      // Send all tickets at once: if the phone falls asleep in between, the other stations would have to wait.
      if (mode === 'web') await Promise.all(jobs.map((job) => eseguiInvioReteLocale(job, mode, store)));
      else await printInTurn(jobs);
      return;
    }
    const till = tillPrinter(printers);
    if (!till)
      return tell(
        spoken(html`Nessuna stampante assegnata alla Cassa.`, html`No printer is assigned to the till.`),
        spoken('Stampa Fallita', 'Not printed'),
      );
    const bill = { type, lines, header: { ...header, locale: store.toUpperCase() } };
    await eseguiInvioReteLocale(billJob(bill, till), mode, store);
  } catch (error) {
    tellQueueError(error as Error);
  }
}

/**
 * Puts an order's tickets into the print queue, in the transaction that saves the order: the waiter may lock the phone
 * right after. `table` lists the printers of the store.
 */
export function queueOrder(
  transaction: Transaction,
  store: string,
  { sala, tavolo, operatore }: Pick<Order, 'sala' | 'tavolo' | 'operatore'>,
  slips: Slip[],
  table: Printer[],
  menu: Category[],
) {
  const data = dateAndTimeText(+storeNow(), 'it');
  const printers = table.filter(isPrinter);
  for (const slip of slips) {
    const header = { sala, tavolo, operatore, data, note: noteOf(slip) };
    for (const job of stationJobs({ type: 'comanda', header, lines: slip.lines }, printers, menu))
      queueWithin(
        transaction,
        store,
        queuedTicket(job),
        table.findIndex(({ ip }) => ip === job.printerIp),
      );
  }
}

const noteOf = ({ says: variazione, calledBefore: prima }: Slip) =>
  variazione ? JSON.stringify({ variazione, prima }) : '';

/**
 * Prints a ticket only while its store is open. If the user has switched to another store, the ticket would come out
 * there, and that kitchen would cook for nobody.
 */
export async function printFor(store: string, ...ticket: Parameters<typeof smistaStampaFisica>) {
  if (store === openStore()) await smistaStampaFisica(...ticket);
}

/** Prints an order's tickets for its stations, in the sequence of `slips`. */
export async function printSlips(
  store: string,
  { sala, tavolo, operatore }: Pick<Order, 'sala' | 'tavolo' | 'operatore'>,
  slips: Slip[],
) {
  for (const slip of slips) await printFor(store, slip.lines, sala, tavolo, operatore, noteOf(slip));
}

async function printInTurn(jobs: PrintJob[]) {
  for (const job of jobs) {
    await eseguiInvioReteLocale(job, 'native');
    await pause(TICKET_PAUSE);
  }
}

/** Shows a message without waiting until the user closes it, so that the next station gets its ticket now. */
const tell = (...message: Parameters<typeof showCustomAlert>) => void showCustomAlert(...message);

function tellQueueError(error: Error, more: unknown = nothing) {
  console.warn(error);
  tell(
    spoken(
      html`Errore di connessione al Cloud Print. ${more}`,
      html`The print queue cannot be reached. ${more}`,
    ),
    spoken('Errore di Rete', 'Network error'),
    '❌',
  );
}

const ticketOf = (job: PrintJob) => {
  if (isForCustomer(job.type)) return billTicket(job);
  return job.type === 'chiamata' ? courseCallTicket(job) : kitchenTicket(job);
};

const queuedTicket = (job: PrintJob) => ({
  printerIp: job.printerIp.trim(),
  payload_base64: encoded(ticketOf(job)),
  tipo_stampa: job.type,
});

/** Prints one ticket, through the store's queue or directly. */
export async function eseguiInvioReteLocale(job: PrintJob, mode: string, store = openStore()) {
  const ticket = queuedTicket(job);
  if (mode === 'native') await inviaStampaNativaAPK(ticket.printerIp, ticket.payload_base64);
  else if (mode === 'web' && store) {
    const sent = failIfFullAndOffline().then(() => queueTicket(store, ticket));
    tellIfDelayed(sent);
    // If the server does not answer in time, `tellIfDelayed` tells the user.
    await isSaved(sent, (error) =>
      isOutcomeUnknown(error) ? error.later?.catch(tellQueueError) : tellQueueError(error),
    );
  }
}

/** How many tickets wait on this device for the network. */
let waiting = 0;

/** Tells the user once that tickets are queued: otherwise users print them again, and get them twice. */
async function tellIfDelayed(sent: Promise<void>) {
  try {
    await inTime(sent);
  } catch (error) {
    if (!(error instanceof NoAnswer)) return;
    waiting += 1;
    if (waiting === 1)
      tellQueueError(
        error,
        spoken(
          'La stampa uscirà da sola appena torna la rete.',
          'It will print by itself once the network is back.',
        ),
      );
    const arrived = () => {
      waiting -= 1;
    };
    sent.then(arrived, arrived);
  }
}

export async function inviaStampaNativaAPK(address: string, ticket: string) {
  if (!canReachPrinters()) return console.error('Only the Android shell reaches printers.');
  try {
    await sendToPrinter(address, ticket);
  } catch (error) {
    console.warn(error);
    const ip = address.trim();
    tell(
      spoken(
        html`Stampante irraggiungibile (${ip}). Controlla che sia accesa e sulla stessa rete Wi-Fi.`,
        html`The printer (${ip}) cannot be reached. Check that it is on, and on the same Wi-Fi network.`,
      ),
      spoken('Errore Stampante', 'Printer error'),
      '🖨️',
    );
  }
}
