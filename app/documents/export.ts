import type { UserOptions } from 'jspdf-autotable';
import { readManyOnServer } from '../ground/bulk';
import { storeNow } from '../ground/clock';
import { dateText, timeText } from '../shell/dates';
import { showFailure, whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import {
  drawLogo,
  LEFT,
  newPdf,
  pdfName,
  printLine,
  SOFT_INK,
  withoutSymbols,
  writeText,
} from '../shell/pdf';
import { getPrintText } from '../shell/print-texts';
import { certificatesOf } from './certificate-record';
import { chemicalRegister } from './chemical-export';
import { latestFirst } from './listing';
import { pestChecksOf } from './pest-record';

/** A PDF export: the start of its file name, its title, and its table. */
interface Section {
  file: string;
  title: () => string;
  table: (store: string) => Promise<UserOptions>;
}

const SECTIONS: Record<string, Section> = {
  attestati: { file: 'Attestati', title: () => printLine('js_attestati_personale'), table: certificates },
  pest: { file: 'PestControl', title: () => 'Pest Control', table: pestRegister },
  sds: {
    file: 'Registro_Chimici',
    title: () => printLine('js_prodotti_chimici_sds'),
    table: chemicalRegister,
  },
};

/** Exports a tab of a store's documents, or the staff's certificates, as a PDF file. Some tabs cannot be exported. */
export async function exportDocuments(store: string, tab: string | null) {
  const title = `🖨️ ${text('js_elaborazione')}`;
  try {
    await whileBusy(write(store, SECTIONS[tab ?? '']), text('js_generazione_pdf_corso'), title);
  } catch (error) {
    console.warn(error);
    await showFailure(text('js_err_creazione_pdf'), error);
  }
}

async function write(store: string, section: Section | undefined) {
  if (!section) return;
  const [pdf, table] = await Promise.all([
    newPdf('portrait', `${section.title()} · ${store}`),
    section.table(store),
  ]);
  const logo = drawLogo(pdf);
  const top = logo && logo + 5;
  const now = storeNow();
  const written = `${dateText(now)} ${printLine('js_alle')} ${timeText(now)}`;
  writeText(pdf, `${printLine('js_fascicolo')}: ${section.title()}`, 20 + top, { size: 18 });
  writeText(pdf, `${printLine('js_locale')}: ${store}`, 28 + top, { size: 12 });
  writeText(pdf, `${printLine('js_generato_il')} ${written}`, 34 + top, { size: 10, colour: SOFT_INK });
  pdf.table({ startY: 40 + top, margin: { left: LEFT, right: LEFT }, theme: 'striped', ...table });
  await pdf.save(pdfName(section.file, store));
}

async function certificates(store: string): Promise<UserOptions> {
  const staff = await readManyOnServer({ from: certificatesOf(store) });
  const day = (expiry: string | undefined) => (expiry ? dateText(expiry) : text('js_nd'));
  return {
    head: [
      [
        getPrintText('js_dipendente_tab'),
        getPrintText('js_mansione_tab'),
        getPrintText('js_scad_haccp_tab'),
        getPrintText('js_scad_visita_tab'),
      ],
    ],
    body: staff.map(({ data }) => [
      data.nome ?? '',
      data.mansione ?? '',
      day(data.scadenza_haccp),
      day(data.scadenza_visita),
    ]),
    headStyles: { fillColor: [59, 130, 246] },
    styles: { fontSize: 9 },
  };
}

async function pestRegister(store: string): Promise<UserOptions> {
  const checks = (await readManyOnServer({ from: pestChecksOf(store) })).map(({ data }) => data);
  return {
    head: [
      [
        getPrintText('js_data_intervento_tab'),
        getPrintText('js_ditta_tab'),
        getPrintText('js_esito_ril_tab'),
      ],
    ],
    body: checks
      .sort(latestFirst)
      .map(({ data_intervento: day, ditta, esito }) => [day && dateText(day), ditta, withoutSymbols(esito)]),
    headStyles: { fillColor: [245, 158, 11] },
    styles: { fontSize: 10 },
  };
}
