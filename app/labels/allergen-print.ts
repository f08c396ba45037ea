import { html, nothing, type TemplateResult } from 'lit-html';
import { sheets } from '../allergens/catalogue';
import { LOCAL_ALLERGENI_DATA } from '../allergens/store-sheets';
import { staffWarnings } from '../allergens/undeclared-note';
import { storeNow } from '../ground/clock';
import { showCustomAlert, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { type AllergenPrintJob, allergenJobAt, allergenLabels } from './allergen-labels';
import { joined, labelJob } from './label-job';
import { pictureOf, printPages, withLabels } from './label-paper';
import { sendToLabelPrinter } from './label-printer';
import { labelNamed } from './label-record';
import {
  closeWizard,
  outdatedNote,
  type PrintMethod,
  printControls,
  printQuantity,
  showInWizard,
} from './wizard-sheet';

let job: AllergenPrintJob | null = null;
export const currentAlgPrintJob = () => job;

/** Prepares labels from one of the store's allergen sheets, and asks how many to print. */
export async function printAllergenLabel(id: string) {
  // Load all sheets of the group. The store's copy of this one may be outdated, and some allergens may only be declared
  // in the sheets of the ingredients.
  await sheets.follow().catch(console.warn);
  const inStore = () => LOCAL_ALLERGENI_DATA.value.find((one) => one.id === id);
  const known = inStore();
  if (!known) return showCustomAlert(text('alg_err_dati_memoria'), text('alg_err_stampa_titolo'), '❌');
  try {
    const now = storeNow();
    const master = await whileBusy(
      labelNamed((known.newer ?? known).nome).catch(console.warn),
      text('alg_elaborazione_dati'),
      text('alg_attendere'),
    );
    // Read the store's copy of the sheet again, because it may have changed meanwhile. Otherwise, the label could be
    // outdated without a warning.
    const copy = inStore() ?? known;
    const sheet = copy.newer ?? copy;
    if (!sheet.is_digital)
      return showCustomAlert(text('alg_err_no_ingredienti_pdf'), text('alg_stampa_non_supportata'));
    job = allergenJobAt(now, sheet, master?.label?.ore_cottura);
    const mayEndEarlier = job.scadenzaStr && !master?.isCurrent;
    showSummary(
      job,
      html`${sheet === copy ? nothing : newsNote()} ${staffWarnings(sheet)} ${mayEndEarlier ? outdatedNote() : nothing}`,
    );
  } catch (error) {
    await showFailure(text('alg_err_preparazione'), error, text('js_errore'), '❌');
  }
}

const showSummary = ({ nomeProdotto, lottoStr, scadenzaStr }: AllergenPrintJob, warnings: TemplateResult) =>
  showInWizard(
    `🖨️ ${text('alg_impostazioni_stampa')}`,
    html`
      ${warnings}
      <div class="notice label-summary">
        <p><strong>${nomeProdotto}</strong></p>
        <p>📦 ${text('alg_lotto')} <b>${lottoStr}</b></p>
        ${scadenzaStr && html`<p class="label-end">🚨 ${text('alg_scadenza')} <b>${scadenzaStr}</b></p>`}
        <p class="muted small">${text('alg_info_3_etichette')}</p>
      </div>
      ${printControls(executeAlgPrintJob, text('alg_oppure'))}
    `,
  );

const newsNote = () => html`
  <p class="notice warn">
    ⚠️
    ${spoken(
      'Questa ricetta è stata aggiornata: le etichette dicono quella nuova. Leggi la scheda prima di stampare.',
      'This recipe has been updated: the labels show the new one. Read the sheet before you print.',
    )}
  </p>
`;

/** Prints the chosen number of label sets. Each set has three labels. */
export async function executeAlgPrintJob(way: PrintMethod) {
  if (!job) return;
  const labels = allergenLabels(job);
  const quantity = printQuantity();
  closeWizard();
  try {
    if (way === 'PC') return await printPages(Array(quantity).fill(labels).flat());
    const sending = withLabels(labels, async (pages) => {
      const jobs = await Promise.all(pages.map((page) => processCanvasToTSPL(page, quantity)));
      await sendToLabelPrinter(joined(jobs));
    });
    await whileBusy(
      sending,
      html`⏳ ${spoken('Trasmissione diretta Wi-Fi in corso...', 'Sending over Wi-Fi...')}`,
      text('alg_attendere'),
    );
  } catch (error) {
    await showFailure(text('alg_err_rendering'), error, text('js_errore'), '❌');
  }
}

/** Size of a label's picture, in px. `scale` enlarges the picture for the printer. */
const DOTS = { width: 384, height: 236, scale: 2 };

/** Converts a rendered label into printer commands. */
export const processCanvasToTSPL = async (page: HTMLElement, quantity: number) =>
  labelJob(await pictureOf(page, DOTS), quantity);
