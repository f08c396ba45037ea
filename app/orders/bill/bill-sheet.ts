import { html, nothing, render, type TemplateResult } from 'lit-html';
import { element } from '../../ground/page';
import type { OrderLine } from '../../ordering/order';
import type { TicketKind } from '../../printing/print-job';
import { smistaStampaFisica } from '../../printing/print-routing';
import { whileButtonWorks } from '../../shell/busy-button';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import './bill.css';

/** What the print button of the bill dialog prints: a bill, or a copy of the order for the guests. */
interface PendingJob {
  carrello: OrderLine[];
  sala: string;
  tavolo: string;
  operatore: string;
  /** A `TicketNote` as JSON text. */
  extraJson: string;
  tipo: Extract<TicketKind, 'preconto' | 'comanda_cliente'>;
}

export const pending = { PENDING_PRINT_JOB: null as PendingJob | null };

const DIALOG = 'modal-preconto';
const BUTTON = 'btn-print-bill';

export const billSheet: Sheet = {
  id: DIALOG,
  heading: html`🧾 ${spokenLabel('Anteprima Pre-conto', 'Preview of the bill')}`,
  content: html`
    <div id="preconto-note"></div>
    <div id="preconto-print-area" class="receipt" lang="it"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" data-i18n="js_annulla_btn" @click=${chiudiModalePreconto}></button>
      <button id=${BUTTON} type="button" class="btn" @click=${eseguiStampaPreconto}>🖨️ ${spokenLabel('Stampa', 'Print')}</button>
    </div>
  `,
  close: chiudiModalePreconto,
};

/** Shows a preview of a bill. `note` is not printed. Without `job`, the print button only closes the preview. */
export function showBill(preview: TemplateResult, job: PendingJob | null = null, note: unknown = nothing) {
  pending.PENDING_PRINT_JOB = job;
  render(note, element('preconto-note')!);
  render(preview, element('preconto-print-area')!);
  openSheet(DIALOG);
}

export function chiudiModalePreconto() {
  pending.PENDING_PRINT_JOB = null;
  closeSheet(DIALOG);
}

/** Prints what the preview shows, without dishes ordered since. */
export async function eseguiStampaPreconto() {
  const job = pending.PENDING_PRINT_JOB;
  if (!job) return chiudiModalePreconto();
  const { carrello, sala, tavolo, operatore, extraJson, tipo } = job;
  await whileButtonWorks(BUTTON, spoken('⏳ STAMPA...', '⏳ PRINTING...'), async () => {
    await smistaStampaFisica(carrello, sala, tavolo, operatore, extraJson, tipo);
    if (pending.PENDING_PRINT_JOB === job) chiudiModalePreconto();
  });
}
