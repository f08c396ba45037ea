import { html, nothing } from 'lit-html';
import { type CompanyData, companyData } from '../company/company-record';
import { storeNow } from '../ground/clock';
import { readSoon } from '../ground/reading';
import { state } from '../ground/state';
import { dateAndTimeText, dateText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { footerSpace, type Paper, signedRows } from '../shell/print';
import { daysText, knownDate, today } from './cylinder-texts';
import type { Return } from './delivery-record';
import { daysHeld, type EmptyCylinder } from './stock';

/** The receipt for returned empty cylinders, used to check the supplier's bill for rent and deposits. */
export async function returnReceipt(store: string, returned: Return): Promise<Paper> {
  const { id_documento, tipo_gas, fornitore, dettaglio_bombole: empties, timestamp } = returned;
  const company = await readSoon(companyData()).then(
    (found) => found.data(),
    (error) => void console.warn('Errore lettura dati azienda', error),
  );
  const title = `Ricevuta Cauzioni - ${id_documento}`;
  return {
    title,
    onEachPage: [title, store.toUpperCase(), dateText(timestamp)].join(' · '),
    refused: text('js_mcs_err_popup'),
    pageStyle: PAGE_STYLE,
    content: html`
      <header class="report-header return-head">
        <div>
          <img src=${state.COMPANY_LOGO_BASE64 || new URL('image.png', document.baseURI).href} alt="" />
          ${companyLines(company)}
        </div>
        <div class="text-center">
          <h1 class="print-danger">${text('js_gas_doc_reso')}</h1>
          <p>${text('js_gas_doc_scarico')}</p>
        </div>
        <div class="return-parties">
          <p>${text('js_gas_data_doc')} <b>${dateText(timestamp)}</b></p>
          <p>${text('js_gas_mittente')} <b>${store.toUpperCase()}</b></p>
          <p class="print-danger">${text('js_gas_reso_a')} ${fornitore.toUpperCase()}</p>
        </div>
      </header>
      <p class="return-summary">
        ${text('js_gas_tipo_strut')} <b>${tipo_gas.toUpperCase()}</b> | ${text('js_gas_tot_pezzi')}
        <b>${empties.length} ${text('js_gas_pezzi_vuoti')}</b>
      </p>
      <table class="report-table">
        <thead>
          <tr>
            <th>${text('js_gas_th_lotto')}</th>
            <th>${text('js_gas_th_matr')}</th>
            <th>${text('js_gas_th_scad')}</th>
            <th>${text('js_gas_th_ingr')}</th>
            <th class="print-danger">${text('js_gas_th_giac')}</th>
            <th>${text('js_gas_th_prov')}</th>
          </tr>
        </thead>
        ${signedRows(
          empties.map((empty) => emptyRow(empty, store, timestamp)),
          6,
          signatures(returned),
        )}
        <tfoot>${footerSpace(6)}</tfoot>
      </table>
      <footer class="report-footer-fixed">
        <span>${text('js_gas_bolla_gen')} ${dateAndTimeText(storeNow())}</span>
        <span>${text('js_gas_matrice')}</span>
        <span>${text('js_gas_id_doc')} <b>${id_documento}</b></span>
      </footer>
    `,
  };
}

const signatures = ({ operatore, fornitore }: Return) => html`
  <div class="return-signatures">
    <p>${text('js_gas_firma_mitt')}<br />(${operatore})</p>
    <p>${text('js_gas_firma_vett')}<br />(${fornitore.toUpperCase()})</p>
  </div>
`;

const companyLines = ({ ragione_sociale, piva, sede_legale }: CompanyData = {}) =>
  ragione_sociale
    ? html`
        <p><b>${ragione_sociale.toUpperCase()}</b></p>
        <p>${text('js_gas_piva')} ${piva || '---'}</p>
        <p>${text('js_gas_sede_leg')} ${sede_legale || '---'}</p>
      `
    : nothing;

const emptyRow = (empty: EmptyCylinder, store: string, moment: number) => html`
  <tr>
    <td><b>${empty.lotto || 'N/D'}</b></td>
    <td><b class="serial">${empty.matricola || 'N/D'}</b></td>
    <td>${empty.scadenza ? dateText(empty.scadenza) : 'N/D'}</td>
    <td>${knownDate(empty.data_consegna)}</td>
    <td class="print-danger">${chargedDays(empty, moment)}</td>
    <td>${empty.locale_origine || store}</td>
  </tr>
`;

/** A cylinder held for less than 24 hours counts as one day. */
function chargedDays(empty: EmptyCylinder, moment: number) {
  const days = daysHeld(empty, moment);
  if (days === null) return 'N/D';
  return days === 0 ? `${daysText(1)} (${today()})` : daysText(days);
}

const PAGE_STYLE = `
  @page { size: A4 landscape; margin: 12mm 10mm; }
  .return-head { display: grid; grid-template-columns: 1fr 1.4fr 1fr; gap: 16px; padding-bottom: 8px; border-bottom: 2px solid #000; }
  .return-head img { max-width: 150px; max-height: 55px; }
  .return-head h1 { font-size: 18px; }
  .return-parties { text-align: right; }
  .return-summary { margin: 12px 0; font-size: 1.15em; }
  .serial { font-family: monospace; }
  .return-signatures { display: flex; justify-content: space-between; gap: 80px; margin-top: 50px; }
  .return-signatures p { flex: 1; padding-top: 6px; border-top: 1px solid #000; text-align: center; }
`;
