import { html, nothing, type TemplateResult } from 'lit-html';
import type { CompanyData } from '../company/company-record';
import { state } from '../ground/state';
import { legalDateText, paddedDateText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { printLine } from '../shell/pdf';
import type { Paper } from '../shell/print';
import { titleOf } from './choices';
import pageStyle from './paper.css?inline';
import type { ReportRequest } from './report-data';

/** The data of a report's cover. */
interface Cover {
  wanted: ReportRequest;
  number: string;
  /** When the report was created. */
  moment: Date;
  company: CompanyData;
  /** The store's address, in a report of a single store. */
  address?: string;
}

export function reportPaper(cover: Cover, sections: TemplateResult[]): Paper {
  const ofTickets = cover.wanted.choice === 'ticket';
  const { store } = cover.wanted;
  const about = [
    titleOf(cover.wanted.choice),
    store === 'ALL' ? printLine('js_globale_az') : store,
    periodOf(cover.wanted),
  ].join(' · ');
  return {
    title: ofTickets ? 'Report Ticket NC' : 'Report Superadmin',
    onEachPage: about,
    notice: text(ofTickets ? 'js_report_solo_lettura' : 'js_report_sa_aperto'),
    pageStyle,
    content: html`
      ${buildHeader(titleOf(cover.wanted.choice), ofTickets ? '#dc2626' : '#111827', cover)}
      ${sections}
      ${ofTickets ? nothing : html`<div class="final-signature-box">${printLine('js_visto_super')}</div>`}
      <footer class="report-footer-fixed">
        <span>${printLine('js_generato_il', ' - ')} ${legalDateText(cover.moment)}</span>
        <span>${printLine('js_sistema_zelu', ' - ')}</span>
        <span>ID: <b>${cover.number}</b></span>
      </footer>
    `,
  };
}

/** The head of a report: company, title and period. */
const buildHeader = (title: string, colour: string, { wanted, company, address }: Cover) => html`
  <header class="report-header report-cover" style="--title: ${colour}">
    <div>
      ${
        state.COMPANY_LOGO_BASE64
          ? html`<img src=${state.COMPANY_LOGO_BASE64} alt="Logo Azienda" />`
          : html`<img class="report-own-logo" src=${new URL('image.png', document.baseURI).href} alt="Logo" />`
      }
    </div>
    <div class="text-center">
      <h1>${title.toUpperCase()}</h1>
      <p>${periodOf(wanted).toUpperCase()}</p>
    </div>
    <div class="report-whose">${companyLines(company)} ${storeLines(wanted.store, address)}</div>
  </header>
`;

const companyLines = ({ ragione_sociale, piva, sede_legale }: CompanyData) =>
  ragione_sociale
    ? html`
        <p><b>${ragione_sociale.toUpperCase()}</b></p>
        <p>P.IVA/C.F.: ${piva || '---'}</p>
        <p>Sede Legale: ${sede_legale || '---'}</p>
      `
    : nothing;

const storeLines = (store: string, address?: string) =>
  store === 'ALL'
    ? html`<p><b>${printLine('js_globale_az')}</b></p>`
    : html`
        <p>${printLine('js_locale').replaceAll(':', '')}: <b>${store.toUpperCase()}</b></p>
        ${address ? html`<p>${text('js_sede_operativa')}: ${address}</p>` : nothing}
      `;

function periodOf({ from, to }: Pick<ReportRequest, 'from' | 'to'>) {
  const [first, last] = [paddedDateText(from), paddedDateText(to)];
  return first === last
    ? `${text('js_giorno')}: ${first}`
    : `${text('js_dal')} ${first} ${text('js_al')} ${last}`;
}
