import { html, nothing } from 'lit-html';
import { generateNonConformancePDF } from '../../goods/complaint-letter';
import {
  type Delivery,
  type ReceiptLine,
  type ReturnHandling,
  receiptFrom,
} from '../../goods/receipt-record';
import { spoken, text } from '../../shell/dictionary';
import { type Detail, passage, quoted, toneOf } from './detail-parts';
import type { GroupRecord } from './group-record';
import { saysAnyOf } from './row-facts';

export function receipt(record: GroupRecord): Detail {
  const delivery = receiptFrom(record);
  const { controlli_visivi: seen, info_mezzo: van, gestione_reso: handling } = delivery;
  const degrees = (value: number | null | undefined) => (value == null ? '--' : `${value}°C`);
  return {
    title: text('js_dett_arrivo_merci'),
    icon: '📦',
    body: html`
      <p><b>${text('js_fornitore_lbl')}</b> ${delivery.fornitore}</p>
      <p>
        <b>${text('js_doc_lbl')}</b> DDT: ${delivery.ddt || 'N/D'} | RIF: ${delivery.bi || 'N/D'}
      </p>
      ${passage(
        `🚚 ${text('js_check_camion')}`,
        van.controllato
          ? `${text('js_gelo')} ${degrees(van.temp_gelo)} | ${text('js_fresco')} ${degrees(van.temp_fresco)}`
          : text('js_non_controllato'),
      )}
      <section>
        <h4>👁️ ${text('js_check_visivi')}</h4>
        ${
          seen.length
            ? html`<ul>${seen.map((check) => html`<li>${check.checked ? '✅' : '❌'} ${check.name}</li>`)}</ul>`
            : text('js_no_check_visivi')
        }
      </section>
      <section>
        <h4>🛒 ${text('js_prod_bolla')}</h4>
        <ul class="detail-rows">${delivery.prodotti.map(product)}</ul>
      </section>
      ${handling ? returned(delivery, handling) : nothing}
      <p class="notice ${toneOf(!saysAnyOf(record, 'NON'))}"><b>${text('js_esito_globale')}</b> ${record.esito}</p>
    `,
  };
}

const product = ({ compliant, typeName, temp, lotto }: ReceiptLine) => html`
  <li class=${toneOf(compliant)}>
    ${compliant ? '✅' : '⚠️'} ${typeName}: ${temp === null ? text('js_no_temp') : `${temp}°C`}
    ${lotto ? html`<small>(${text('js_lotto_lbl')} ${lotto})</small>` : nothing}
  </li>
`;

const returned = (delivery: Delivery, handling: ReturnHandling) => html`
  <section>
    <h4>⚠️ ${spoken('Dettaglio Gestione Non-Conformità:', 'Non-Conformity Handling:')}</h4>
    ${passage(spoken('Azione Disposta:', 'Action Taken:'), handling.azione)}
    ${passage(spoken('Motivazione Scarto:', 'Reason for Rejection:'), quoted(handling.motivazione))}
    <ul>
      <li>
        ${handling.segnalato_fornitore ? '✅' : '❌'}
        ${spoken('Segnalato a Fornitore (Lettera Reclamo)', 'Reported to Supplier (Complaint Letter)')}
      </li>
      <li>
        ${handling.annotato_su_ddt ? '✅' : '❌'}
        ${spoken('Annotato e contestato su DDT', 'Noted and disputed on the delivery note')}
      </li>
    </ul>
  </section>
  ${
    handling.segnalato_fornitore
      ? html`
          <button type="button" class="btn btn-quiet" @click=${() => generateNonConformancePDF(delivery)}>
            ${spoken('🖨️ RIGENERA LETTERA DI RECLAMO (PDF)', '🖨️ PRINT THE COMPLAINT LETTER AGAIN (PDF)')}
          </button>
        `
      : nothing
  }
`;
