import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { saveGlobalPrintLog } from '../register/print-log-record';
import { whileButtonWorks } from '../shell/busy-button';
import { dateText, legalDateText } from '../shell/dates';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { printLine } from '../shell/pdf';
import { beginPrint, footerSpace, type Paper, reportId, signedRows } from '../shell/print';
import { getPrintText } from '../shell/print-texts';
import { type Rating, rateSuppliers } from './rating';
import { readReceipts } from './receipt-record';

/** Prints a store's Approved Supplier List: its suppliers, rated by their deliveries of a period. */
export async function generateSAAlboFornitoriPDF(
  store: string,
  name: string,
  from: Date,
  to: Date,
  button?: HTMLButtonElement,
) {
  const printer = beginPrint();
  const work = async () => {
    try {
      const number = reportId('ALBO-');
      const ratings = rateSuppliers(await readReceipts(store, from, to), text('js_sconosciuto'));
      if (!ratings.length) {
        printer.cancel();
        await showCustomAlert(text('js_nessuna_consegna_pdf'), text('js_archivio_vuoto'));
        return;
      }
      const period = `${text('js_dal')} ${dateText(from)} ${text('js_al')} ${dateText(to)}`;
      saveGlobalPrintLog(number, 'SUPERADMIN', 'ALBO_FORNITORI', store);
      printer.print(supplierList(ratings, name, period, number));
    } catch (error) {
      console.warn(error);
      printer.cancel();
      await showFailure(text('js_err_gen_pdf'), error);
    }
  };
  if (button) await whileButtonWorks(button, text('js_creazione_albo'), work);
  else await work();
}

const supplierList = (ratings: Rating[], store: string, period: string, number: string): Paper => ({
  title: 'Report Albo Fornitori (SA)',
  onEachPage: [printLine('js_albo_fornitori_titolo', ' '), store.toUpperCase(), period].join(' · '),
  width: 1000,
  notice: text('js_report_sa_aperto'),
  pageStyle: `
    @page { size: A4 portrait; margin: 15mm; }
    .suppliers-head { text-align: center; }
    .suppliers-head h1 { font-size: 18px; }
    .report-table th, .signatures { white-space: pre-line; }
    .report-table .A { color: #15803d; }
    .report-table .B { color: #b45309; }
    .report-table .C { color: #dc2626; }
    .signatures { display: flex; justify-content: space-between; gap: 40px; margin-top: 40px; }
    .signatures p { flex: 1; height: 70px; border-bottom: 1px solid #000; text-align: center; }
  `,
  content: html`
    <header class="report-header suppliers-head">
      <h1>${printLine('js_albo_fornitori_titolo', ' ')}</h1>
      <p>${printLine('js_locale', ' ')}: <b>${store.toUpperCase()}</b> | ${printLine('js_periodo_lbl', ' ')} <b>${period}</b></p>
    </header>
    <table class="report-table">
      <thead>
        <tr>
          <th style="width: 30%">${getPrintText('js_ragione_sociale')}</th>
          <th style="width: 15%" class="text-center">${getPrintText('js_consegne')}</th>
          <th style="width: 15%" class="text-center">${getPrintText('js_nc_resi_tab')}</th>
          <th style="width: 25%">${getPrintText('js_date_resi')}</th>
          <th style="width: 15%" class="text-center">Rating</th>
        </tr>
      </thead>
      ${signedRows(ratings.map(supplierRow), 5, signatures())}
      <tfoot>${footerSpace(5)}</tfoot>
    </table>
    <footer class="report-footer-fixed">
      <span>${printLine('js_sistema_zelu', ' - ')}</span>
      <span>${legalDateText(storeNow())}</span>
      <span>ID: ${number}</span>
    </footer>
  `,
});

const signatures = () => html`
  <div class="signatures">
    <p>${getPrintText('js_firma_redattore')}</p>
    <p>${getPrintText('js_visto_approvazione')}</p>
  </div>
`;

const supplierRow = ({ name, total, returns, score, grade }: Rating) => html`
  <tr>
    <td><b>${name}</b></td>
    <td class="text-center">${total}</td>
    <td class="text-center ${returns.length ? 'C' : 'A'}"><b>${returns.length}</b></td>
    <td><small>${[...new Set(returns.map((day) => dateText(day)))].join(', ') || '-'}</small></td>
    <td class="text-center ${grade}"><b>${grade}</b><br />(${score}%)</td>
  </tr>
`;
