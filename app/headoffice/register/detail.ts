import { html } from 'lit-html';
import { isMissed } from '../../cleaning/cleaning-record';
import type { EquipmentType } from '../../readings/equipment-record';
import { spoken, text } from '../../shell/dictionary';
import { lostPhase, signedPhase } from './detail-of-phase';
import { reading } from './detail-of-reading';
import { receipt } from './detail-of-receipt';
import { type Detail, outcomeBox, passage, toneOf } from './detail-parts';
import type { GroupRecord } from './group-record';
import { fileLink } from './record-file';
import { isWaterSafe, routeOf, saysAnyOf } from './row-facts';

/** Returns the details of a record. `machine` is the kind of machine that the record is about. */
export function detailOf(record: GroupRecord, machine?: EquipmentType): Detail {
  const { type } = record;
  if (type === 'merci') return receipt(record);
  if (record.is_lost) return lostPhase(record);
  if (record.dati?.length || record.fase) return signedPhase(record);
  if (type === 'gas' || type === 'gas_storno') return gasMovement(record);
  if (type === 'smaltimento_olio' || type === 'scarti') return disposal(record);
  if (type === 'legionella') return water(record);
  if (type === 'lavanderia') return linen(record);
  if (type === 'pulizia' || type === 'tampone') return hygiene(record);
  if (type === 'temperature' || type === 'ambiente' || record.macchinario) return reading(record, machine);
  return { title: text('js_dettaglio_reg'), icon: '📄' };
}

const noDetail = () => spoken('Nessun dettaglio disponibile.', 'No detail available.');

const operation = ({ azione }: GroupRecord) =>
  passage(spoken('🔄 Dettaglio Operazione:', '🔄 Operation Detail:'), azione || noDetail());

const moreNotes = (words: string | null | undefined) =>
  passage(spoken('📝 Note Aggiuntive:', '📝 Further Notes:'), words);

function gasMovement(record: GroupRecord): Detail {
  const isFine = !saysAnyOf(record, 'ANNUL');
  return {
    title: spoken('Dettaglio Movimento Gas', 'Gas Movement Detail'),
    icon: '💨',
    body: html`
      <h3>🛢️ ${record.macchinario || spoken('Impianto/Formato', 'System/Size')}</h3>
      ${
        isFine
          ? outcomeBox('info', spoken('OPERAZIONE REGISTRATA', 'OPERATION RECORDED'))
          : outcomeBox('bad', spoken('MOVIMENTO ANNULLATO', 'MOVEMENT CANCELLED'))
      }
      ${operation(record)} ${moreNotes(record.note)}
    `,
  };
}

function disposal(record: GroupRecord): Detail {
  const isWaste = record.type === 'scarti';
  const icon = isWaste ? '🗑️' : '🛢️';
  const tone = isWaste || saysAnyOf(record, 'RITIRO') ? 'bad' : 'warn';
  return {
    title: isWaste
      ? spoken('Dettaglio Scarto / Rottura', 'Waste / Breakage Detail')
      : spoken('Dettaglio Smaltimento Olio', 'Oil Disposal Detail'),
    icon,
    body: html`
      <h3>${icon} ${record.macchinario || spoken('Contenitore', 'Container')}</h3>
      ${outcomeBox(tone, record.esito)}
      ${operation(record)}
    `,
  };
}

const water = (record: GroupRecord): Detail => ({
  title: spoken('Dettaglio Prevenzione Legionellosi', 'Legionella Prevention Detail'),
  icon: '💧',
  body: html`
    <h3>💧 ${record.macchinario || spoken('Impianto Idrico', 'Water System')}</h3>
    ${outcomeBox(toneOf(isWaterSafe(record)), record.esito)}
    ${passage(
      spoken('🛠️ Dettaglio Intervento / Rilevazione:', '🛠️ Work / Reading Detail:'),
      record.azione || noDetail(),
    )}
    ${moreNotes(record.note)}
  `,
});

const LINEN_TONES: Record<string, string> = { 'SCARTO/DANNI': 'warn', 'SPORCO INVIATO': 'bad' };

const linen = (record: GroupRecord): Detail => ({
  title: spoken('Dettaglio Lavanderia', 'Laundry Detail'),
  icon: '🧺',
  body: html`
    <h3>${spoken('Movimento Biancheria', 'Linen Movement')}</h3>
    ${outcomeBox(LINEN_TONES[record.esito] ?? 'ok', record.esito)}
    <p>📍 ${routeOf(record, '➡️ ')}</p>
    ${
      record.dettaglio_capi
        ? html`<ul>${record.dettaglio_capi.map(({ nome, quantita }) => html`<li>• ${nome}: x${quantita}</li>`)}</ul>`
        : html`<p>${spoken('Nessun dettaglio salvato.', 'No detail saved.')}</p>`
    }
    <p><b>${spoken('Totale Capi:', 'Total Pieces:')}</b> ${record.valore || 0} ${text('js_gas_pz')}</p>
    ${moreNotes(record.azione)}
  `,
});

function hygiene(record: GroupRecord): Detail {
  const isCleaning = record.type === 'pulizia';
  const icon = isCleaning ? '🧹' : '🔬';
  const isFine = isCleaning ? !isMissed(record) : record.esito === 'CONFORME';
  return {
    title: isCleaning
      ? spoken('Dettaglio Sanificazione MCS', 'MCS Cleaning Detail')
      : spoken('Referto Analisi', 'Test Report'),
    icon,
    body: html`
      <h3>${icon} ${isCleaning ? record.zona : record.punto_prelievo}</h3>
      ${outcomeBox(toneOf(isFine), record.esito)}
      ${passage(
        spoken('🛠️ Dettaglio:', '🛠️ Detail:'),
        (isCleaning ? record.taskNome : record.tipo_analisi) || noDetail(),
      )}
      ${passage(spoken('⚠️ Azione Correttiva:', '⚠️ Corrective Action:'), record.azione_correttiva)}
      ${fileLink(record.file_url, spoken('📄 Vedi Referto Ufficiale PDF', '📄 See Official Report PDF'))}
      ${fileLink(record.foto, spoken('📸 Vedi Foto', '📸 See Photo'))}
    `,
  };
}
