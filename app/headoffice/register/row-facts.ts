import { isMissed } from '../../cleaning/cleaning-record';
import { type EquipmentType, isFryer } from '../../readings/equipment-record';
import { isRowCompliant } from '../../register/register-rows';
import { spoken, type TextKey, text } from '../../shell/dictionary';
import { phaseName } from '../../workflow/phase-texts';
import type { Origin } from './categories';
import type { GroupRecord } from './group-record';

/** What a record's row in the register shows. */
interface RowFacts {
  isFine: boolean;
  outcome: string;
  /** The kind of record, as the list shows it: for example, a goods receipt. */
  kind: string;
  /** What the record is about, such as a machine or a product. */
  subject: string;
}

/** What a record's row shows. Everything except `kind` has a default. */
type PartialFacts = Pick<RowFacts, 'kind'> & Partial<RowFacts>;

export function factsOf(record: GroupRecord, origin: Origin): RowFacts {
  const { kind, subject, isFine = true, outcome = outcomeOf(record) } = partialFactsOf(record, origin);
  return { kind, subject: subject ?? '', isFine, outcome: inCapitals(outcome) };
}

const recorded = () => spoken('REGISTRATO', 'RECORDED');

const outcomeOf = ({ esito }: GroupRecord) =>
  esito === 'COMPLETED' ? spoken('COMPLETATO', 'COMPLETED') : esito || recorded();

const inCapitals = (outcome: string) =>
  outcome
    .toUpperCase()
    .replace(/(✅\s*)+/gu, '✅ ')
    .replace(/(⚠️\s*)+/gu, '⚠️ ')
    .trim();

/** Whether a record's outcome contains one of these words: outcomes are stored in many spellings. */
export const saysAnyOf = ({ esito }: Pick<GroupRecord, 'esito'>, ...words: string[]) =>
  words.some((word) => esito.toUpperCase().includes(word));

function partialFactsOf(record: GroupRecord, origin: Origin): PartialFacts {
  const { type, macchinario: subject, dati = [] } = record;
  if (record.is_lost) return lostPhase(record);
  if (type === 'buffet')
    return {
      kind: '🥐 EXPO BUFFET',
      subject: record.prodotto || spoken('Prodotto N/D', 'Product N/A'),
      isFine: !saysAnyOf(record, 'SMALTITO'),
      outcome: record.esito || spoken('RITIRATO', 'REMOVED'),
    };
  if (dati.length) return signedPhase(record, origin);

  switch (type) {
    case 'merci':
      return {
        kind: spoken('📦 RICEVIMENTO MERCI', '📦 GOODS RECEIPT'),
        subject: `🚚 ${record.fornitore || spoken('Ignoto', 'Unknown')}`,
        isFine: !saysAnyOf(record, 'NON', 'ERR'),
      };
    case 'lavanderia':
      return {
        kind: spoken('🧺 BIANCHERIA', '🧺 LINEN'),
        subject: `🔄 ${routeOf(record)}`,
        isFine: record.esito !== 'SCARTO/DANNI',
      };
    case 'legionella':
      return {
        kind: '💧 LEGIONELLA',
        subject: subject || spoken('Impianto Idrico', 'Water System'),
        isFine: isWaterSafe(record),
      };
    case 'gas':
    case 'gas_storno': {
      const isFine = !saysAnyOf(record, 'ANNUL');
      return {
        kind: '💨 GAS & CO2',
        subject: `🛢️ ${subject || 'N/D'}`,
        isFine,
        outcome: isFine ? recorded() : spoken('ANNULLATO', 'CANCELLED'),
      };
    }
    case 'smaltimento_olio':
      return { kind: spoken('🛢️ OLIO ESAUSTO', '🛢️ USED OIL'), subject: `🔄 ${subject || 'N/D'}` };
    case 'scarti':
      return {
        kind: spoken('🗑️ SCARTI E SPRECHI', '🗑️ WASTE'),
        subject: `🗑️ ${subject || spoken('Prodotto', 'Product')}`,
        isFine: false,
      };
    case 'pulizia': {
      const isFine = !isMissed(record);
      return {
        kind: spoken('🧹 PULIZIE (MCS)', '🧹 CLEANING (MCS)'),
        subject: `${isFine ? '✅' : '❌'} ${record.taskNome ?? ''}`,
        isFine,
        outcome: record.esito || spoken('COMPLETATO', 'COMPLETED'),
      };
    }
    case 'tampone':
      return {
        kind: spoken('🔬 TAMPONI E ANALISI', '🔬 SWABS AND TESTS'),
        subject: record.punto_prelievo,
        isFine: record.esito === 'CONFORME',
      };
    default:
      return {
        kind: measuredKind(record, origin),
        subject,
        isFine: !saysAnyOf(record, 'NON', 'ERR', 'RITARDO', 'FUORI', 'SCARTO'),
      };
  }
}

const lostPhase = (record: GroupRecord): PartialFacts => ({
  kind: `❌ ${spoken('WORKFLOW PERSO', 'WORKFLOW MISSED')}: ${phaseOf(record).toUpperCase() || 'N/D'}`,
  isFine: false,
  outcome: record.giustificata
    ? spoken('GIUSTIFICATA', 'JUSTIFIED')
    : spoken('PERSA (Non Giustif.)', 'MISSED (Not Justified)'),
});

function signedPhase(record: GroupRecord, { isRoom }: Origin): PartialFacts {
  const rows = record.dati!;
  const isFine = rows.every(isRowCompliant);
  const phase = phaseOf(record).toUpperCase();
  return {
    kind: rows.every(({ tipo }) => tipo === 'macchinari')
      ? spoken('🌡️ RILEVAZIONI', '🌡️ READINGS')
      : `${isRoom ? '🛏️ ROOMS:' : '✅ WORKFLOW'} ${phase}`,
    isFine,
    outcome: isFine ? recorded() : spoken('ANOMALIE RILEVATE', 'ANOMALIES FOUND'),
  };
}

const NAMED: [part: string, called: TextKey][] = [
  ['APERTURA', 'js_apertura'],
  ['TURNO', 'js_turno'],
  ['CHIUSURA', 'js_chiusura_fase'],
];

/** Returns a phase's name for display. The stored name may have more words, before or after it. */
export function phaseOf({ fase, is_daily_mode }: GroupRecord): string {
  const phase = (fase ?? '').toUpperCase();
  const [part, called] = NAMED.find(([part]) => phase.includes(part)) ?? [];
  if (!called) return phaseName(phase, {});
  return text(part === 'APERTURA' && is_daily_mode ? 'js_fase_unica' : called);
}

export const routeOf = ({ mittente, destinatario }: GroupRecord, arrow = '') =>
  `${spoken('Da', 'From')}: ${mittente || 'N/D'} ${arrow}${spoken('A', 'To')}: ${destinatario || 'N/D'}`;

/** Whether a legionella test was fine: its outcome is not empty, and contains neither "NON" nor "RISCHIO". */
export const isWaterSafe = (record: GroupRecord) =>
  record.esito !== '' && !saysAnyOf(record, 'NON', 'RISCHIO');

/** Returns the kind of machine that was measured. Without `machine`, the record's other fields show it. */
export function measuredOf(record: GroupRecord, machine?: EquipmentType): EquipmentType {
  if (machine) return machine;
  const { type, macchinario = '', ph, cloro, prodotto_lavorato, tipo_ciclo } = record;
  if (ph || cloro) return 'spa';
  if (prodotto_lavorato || tipo_ciclo) return 'caldo';
  if (isFryer(macchinario)) return 'olio';
  return type === 'ambiente' ? 'ambiente' : 'freddo';
}

function measuredKind(record: GroupRecord, { isRoom, machine }: Origin) {
  const measured = measuredOf(record, machine);
  if (measured === 'freddo' && !record.macchinario) return isRoom ? '🛏️ ROOMS' : '✅ WORKFLOW';
  return {
    spa: spoken('🏊 PISCINA / SPA', '🏊 POOL / SPA'),
    caldo: spoken('🔥 CICLO TERMICO', '🔥 THERMAL CYCLE'),
    olio: spoken('🍟 FRIGGITRICE', '🍟 FRYER'),
    ambiente: spoken('📡 AMBIENTE (IoT)', '📡 AMBIENT (IoT)'),
    freddo: spoken('❄️ FRIGORIFERI', '❄️ FRIDGES'),
  }[measured];
}
