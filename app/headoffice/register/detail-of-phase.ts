import { html, nothing } from 'lit-html';
import { may } from '../../ground/rights';
import { asRecords } from '../../ground/stored';
import { isFryer } from '../../readings/equipment-record';
import { isRowCompliant, nameOf } from '../../register/register-rows';
import { spoken, text } from '../../shell/dictionary';
import { type Detail, passage, quoted, toneOf } from './detail-parts';
import type { CheckRow, GroupRecord, Lot } from './group-record';
import { justificationForm } from './justification';
import { machineOf } from './listed-records';
import { phaseOf } from './row-facts';

export function lostPhase(record: GroupRecord): Detail {
  const { giustificata, giustificata_da, operatore, note, giustificazione_note } = record;
  const title = spoken('Fase Non Eseguita', 'Phase Not Done');
  const waits = may('justifyMissed')
    ? justificationForm(record)
    : passage(
        title,
        spoken(
          "In attesa di giustificazione da parte dell'Amministrazione.",
          'Waiting for head office to justify it.',
        ),
      );
  return {
    title,
    icon: '❌',
    body: html`
      <h3>❌ ${text('js_fase_lbl')} ${phaseOf(record).toUpperCase() || 'N/D'}</h3>
      ${
        giustificata
          ? passage(
              `${spoken('Giustificata da', 'Justified by')} ${giustificata_da || operatore || 'Admin'}:`,
              quoted(note || giustificazione_note) ?? '-',
            )
          : waits
      }
    `,
  };
}

export const signedPhase = (record: GroupRecord): Detail => ({
  title: text('js_dett_workflow'),
  icon: '✅',
  body: html`
    <h3>${text('js_fase_lbl')} ${phaseOf(record) || 'N/D'}</h3>
    <section>
      <h4>${text('js_op_eseguite')}</h4>
      <ul class="detail-rows">${record.dati?.map((row) => checkRow(row, record))}</ul>
    </section>
    ${passage(`📝 ${text('js_note_gen_work')}`, quoted(record.note))}
  `,
});

function checkRow(row: CheckRow, record: GroupRecord) {
  const name = nameOf(row) || text('js_controllo');
  const value = row.valore ? String(row.valore) : '';
  const tone = toneOf(isRowCompliant(row));
  if (row.tipo === 'macchinari') {
    const isOil = isFryer(name, machineOf({ ...record, macchinario: name }));
    return html`<li class=${isOil ? 'warn' : 'info'}>${isOil ? '🍟' : '❄️'} ${name}: ${value}</li>`;
  }
  if (row.tipo === 'prodotto') return html`<li class=${tone}>📦 ${name} ${value} ${lotsOf(row)}</li>`;
  return html`
    <li class=${tone}>
      ${tone === 'ok' ? '✅' : '❌'} ${name}
      ${value && html`<small><b>${text('js_nota_lbl')}</b> ${value}</small>`}
    </li>
  `;
}

function lotsOf({ lotti, lotto, scadenza }: CheckRow) {
  const lots = asRecords<Lot>(lotti);
  if (lots.length)
    return lots.map((lot) => html`<small>[L: ${lot.lotto || '--'} S: ${lot.scadenza || '--'}]</small>`);
  if (!lotto && !scadenza) return nothing;
  return html`<small>${text('js_lotto_lbl')} ${lotto || '--'} | ${spoken('Scad', 'Exp')}: ${scadenza || '--'}</small>`;
}
