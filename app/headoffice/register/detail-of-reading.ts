import { html, nothing } from 'lit-html';
import { asNumber } from '../../ground/stored';
import type { EquipmentType } from '../../readings/equipment-record';
import { isAlarmOutcome } from '../../readings/judgement';
import { spoken, text } from '../../shell/dictionary';
import { type Detail, outcomeBox, passage, toneOf } from './detail-parts';
import type { GroupRecord } from './group-record';
import { fileLink } from './record-file';
import { measuredOf } from './row-facts';

/** The details of a reading, made by hand or by a sensor. Also used for other records about a machine. */
export function reading(record: GroupRecord, machine?: EquipmentType): Detail {
  const measured = measuredOf(record, machine);
  const action = record.azione_correttiva || record.azione;
  const tone = toneOf(!action && !isAlarmOutcome(record.esito));
  const [title, icon] = titleOf(measured);
  return {
    title,
    icon,
    body: html`
      ${record.is_iot ? html`<p><span class="chip info">${spoken('📡 Rilevamento IoT Automatico', '📡 Automatic IoT Reading')}</span></p>` : nothing}
      <h3>${icon} ${record.macchinario}</h3>
      <p class="detail-values ${tone}">${valuesOf(record, measured).map((value) => html`<span>${value}</span>`)}</p>
      ${furtherFacts(record, measured)}
      ${outcomeBox(tone, record.esito)}
      ${passage(spoken('⚠️ Azione Correttiva Registrata:', '⚠️ Corrective Action Recorded:'), action)}
      ${passage('📝 Note:', record.note)}
      ${fileLink(record.url_immagine, spoken('📸 Vedi Foto allegata', '📸 See Attached Photo'))}
    `,
  };
}

const titleOf = (measured: EquipmentType): [title: string, icon: string] => {
  switch (measured) {
    case 'spa':
      return [spoken('Dettaglio Piscina / SPA', 'Pool / SPA Detail'), '🏊'];
    case 'caldo':
      return [spoken('Dettaglio Ciclo Termico', 'Thermal Cycle Detail'), '🔥'];
    case 'olio':
      return [text('js_dett_friggi'), '🍟'];
    case 'ambiente':
      return [spoken('Dettaglio Sensore Ambientale', 'Ambient Sensor Detail'), '📡'];
    case 'freddo':
      return [text('js_dett_rilevazione'), '❄️'];
  }
};

function valuesOf(record: GroupRecord, measured: EquipmentType): string[] {
  const value = record.temperatura || record.valore;
  const main = value ? `${value}${measured === 'olio' ? '% TPM' : '°C'}` : 'N/A';
  const degrees = record.temp_iniziale ? `${record.temp_iniziale}°C` : '-';
  const humidity = asNumber(record.umidita);
  const light = asNumber(record.lux);
  switch (measured) {
    case 'spa':
      return [`🌡️ ${main}`, `💧 Cl: ${record.cloro || '-'}`, `🧪 pH: ${record.ph || '-'}`];
    case 'caldo':
      return [
        `🏁 ${spoken('Fine', 'End')}: ${main}`,
        `♨️ ${spoken('Inizio', 'Start')}: ${degrees}`,
        `⏱️ ${spoken('Tempo', 'Time')}: ${record.minuti_ciclo ? `${record.minuti_ciclo}'` : '-'}`,
      ];
    case 'ambiente':
      return [
        main,
        ...(humidity === undefined ? [] : [`💧 ${humidity.toFixed(1)}%`]),
        ...(light === undefined ? [] : [`☀️ ${Math.round(light)} lx`]),
      ];
    default:
      return [main];
  }
}

function furtherFacts(record: GroupRecord, measured: EquipmentType) {
  const yesOrNo = (flag: boolean | undefined) => (flag ? spoken('SÌ', 'YES') : 'NO');
  if (measured === 'spa')
    return facts(spoken('Dettagli Registro Vasca:', 'Pool Log Details:'), [
      [spoken('Cloro Comb:', 'Combined Chlorine:'), record.cloro_combinato || '-'],
      [spoken('Torbidità:', 'Turbidity:'), record.torbidita || '-'],
      [spoken('Reintegro Acqua:', 'Water Added:'), record.reintegro_mc ? `${record.reintegro_mc} mc` : '-'],
      [spoken('Bagnanti:', 'Bathers:'), record.num_bagnanti || '-'],
      [spoken('Lavaggio Filtri Eseguito:', 'Filters Washed:'), yesOrNo(record.lavaggio_filtri)],
    ]);
  if (measured === 'caldo')
    return facts(spoken('Dettagli Ciclo Termico:', 'Thermal Cycle Details:'), [
      [spoken('Prodotto Lavorato:', 'Product:'), record.prodotto_lavorato || 'N/D'],
      [spoken('Tipologia Ciclo:', 'Kind of Cycle:'), record.tipo_ciclo || 'N/D'],
      [spoken('Sonda al Cuore Utilizzata:', 'Core Probe Used:'), yesOrNo(record.sonda_cuore)],
    ]);
  return nothing;
}

const facts = (heading: string, lines: [caption: string, value: string][]) => html`
  <section>
    <h4>${heading}</h4>
    <ul>${lines.map(([caption, value]) => html`<li>${caption} <b>${value}</b></li>`)}</ul>
  </section>
`;
