import { storeNow } from '../ground/clock';
import { operatorName } from '../register/register-record';
import { dateText, endOfDay, startOfDay, timeText } from '../shell/dates';
import { showCustomAlert, showFailure, whileBusy } from '../shell/dialogs';
import { type TextKey, text } from '../shell/dictionary';
import { INK, newPdf, type Pdf, printLine, SOFT_INK, withoutSymbols, writeText } from '../shell/pdf';
import { getPrintText } from '../shell/print-texts';
import { type ListedTicket, readChangedTickets } from './ticket-record';
import { actionOf, openedAt } from './ticket-texts';

const RED = [239, 68, 68] as const;

/** Creates a PDF document of the tickets that were last changed in a period. `store` may be "ALL". */
export async function generateTicketPDF(first: string, last: string, store: string) {
  try {
    const printing = printTickets(first, last, store);
    const [outcome, title] = await whileBusy(printing, text('js_estr_dati_pdf'), text('js_elaborazione'));
    await showCustomAlert(text(outcome), text(title));
  } catch (error) {
    console.warn(error);
    await showFailure(text('js_err_creazione_pdf'), error);
  }
}

/** Saves the PDF file if there are tickets. Returns the message for the user, and its title. */
async function printTickets(first: string, last: string, store: string): Promise<[TextKey, TextKey]> {
  const changed = await readChangedTickets(startOfDay(first).getTime(), endOfDay(last).getTime());
  if (!changed.length) return ['js_nessun_ticket_periodo_sel', 'js_nessun_risultato'];
  const tickets = changed.filter(({ locale }) => store === 'ALL' || locale === store);
  if (!tickets.length) return ['js_nessun_ticket_locale', 'js_nessun_risultato'];

  const about = [printLine('js_rep_sto_nc'), whoseName(store), `${dateText(first)} - ${dateText(last)}`];
  const pdf = await newPdf('landscape', about.join(' · '));
  writeHeading(pdf, first, last, store);
  writeTable(pdf, tickets);
  await pdf.save(`Report_Ticket_${store}_${first}_${last}.pdf`);
  return ['js_pdf_ticket_ok', 'js_completato'];
}

const whoseName = (store: string) => (store === 'ALL' ? printLine('js_tutti_store') : store);

function writeHeading(pdf: Pdf, first: string, last: string, store: string) {
  const now = storeNow();
  const period = `${dateText(first)} - ${dateText(last)}`;
  const written = `${dateText(now)} ${printLine('js_alle')} ${timeText(now)}`;
  writeText(pdf, 'Zelu Velto+', 20, { size: 22, colour: INK });
  writeText(pdf, printLine('js_rep_sto_nc'), 28, { size: 16, colour: RED });
  writeText(pdf, `${printLine('js_periodo_lbl')} ${period}`, 35, { size: 10, colour: SOFT_INK });
  writeText(pdf, `${printLine('js_locale')} ${whoseName(store)}`, 40, { size: 10, colour: SOFT_INK });
  writeText(pdf, `${printLine('js_generato_il')} ${written}`, 45, { size: 10, colour: SOFT_INK });
}

function writeTable(pdf: Pdf, tickets: ListedTicket[]) {
  const phase = (number: number, key: TextKey) => `Fase ${number}:\n${getPrintText(key)}`;
  const widths = [25, 40, 55, 55, 65, 20];
  pdf.table({
    startY: 55,
    theme: 'grid',
    head: [
      [
        getPrintText('js_locale'),
        getPrintText('js_ogg_guasto'),
        phase(1, 'js_apertura'),
        phase(2, 'js_presa_carico_tab'),
        phase(3, 'js_risoluzione_chiusura'),
        getPrintText('js_stato_tab'),
      ],
    ],
    body: tickets.map(cellsOf),
    headStyles: { fillColor: [...RED], textColor: 255 },
    styles: { fontSize: 8, cellPadding: 3, valign: 'middle' },
    columnStyles: {
      ...Object.fromEntries(widths.map((cellWidth, column) => [column, { cellWidth }])),
      // Small type, or the longest word of a state would not fit.
      5: {
        cellWidth: widths[5],
        fontStyle: 'bold',
        fontSize: 7,
        cellPadding: { vertical: 3, horizontal: 1 },
      },
    },
  });
}

const clean = (words: string | undefined) => (words ? withoutSymbols(words) : 'N/A');

const labelled = (key: TextKey, words: string) => `${printLine(key, '/')} ${words}`;

/**
 * Returns a ticket's row in the PDF document: the store, the fault, how the ticket was opened, accepted and closed, and
 * its state.
 */
export function cellsOf(ticket: ListedTicket): string[] {
  const openedBy = operatorName(ticket.operatore_apertura) || printLine('js_sistema', '/');
  const phase = (date: string | undefined, operator: string | undefined, key: TextKey, note: string) =>
    [
      labelled('js_data_lbl', date || '---'),
      `Op: ${operatorName(operator) || '---'}`,
      labelled(key, clean(note)),
    ].join('\n');
  const { note_presa_carico: taken, note_chiusura: closed } = ticket;
  return [
    ticket.locale ?? '',
    `${clean(ticket.macchinario)}\n${labelled('js_difetto_lbl', clean(ticket.stato_rilevamento))}`,
    phase(openedAt(ticket) || 'N/A', openedBy, 'js_azione_lbl', actionOf(ticket)),
    taken
      ? phase(ticket.data_presa_carico, ticket.operatore_presa_carico, 'js_note_lbl', taken)
      : printLine('js_non_preso_carico'),
    closed
      ? phase(ticket.data_chiusura, ticket.operatore_chiusura, 'js_risoluzione_lbl', closed)
      : printLine('js_ticket_aperto'),
    clean(ticket.stato_ticket),
  ];
}
