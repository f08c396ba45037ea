import { recordedAt } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import type { EquipmentType } from '../equipment-record';
import type { StoredReading } from '../reading-record';

/** The type of equipment that a reading belongs to. Some fields also reveal it: only pools have a pH. */
export function kindOf(reading: StoredReading, equipment: EquipmentType | undefined): EquipmentType {
  if (equipment === 'olio') return 'olio';
  if (equipment === 'spa' || isGiven(reading.ph) || isGiven(reading.cloro)) return 'spa';
  if (equipment === 'caldo' || isGiven(reading.prodotto_lavorato) || isGiven(reading.tipo_ciclo))
    return 'caldo';
  return equipment === 'ambiente' || isMeasured(reading.umidita) ? 'ambiente' : 'freddo';
}

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '';

/** Sensors send zero or dashes for what they do not measure. */
const isMeasured = (value: number | string | undefined) => Boolean(value) && value !== '--';

/** The measured values as texts, the main one first. */
export function valuesOf(reading: StoredReading, kind: EquipmentType): string[] {
  const { temperatura, cloro, ph, minuti_ciclo, umidita, lux } = reading;
  const unit = kind === 'olio' ? '% TPM' : '°C';
  const main = isGiven(temperatura) ? `${temperatura}${unit}` : 'N/A';
  if (kind === 'spa') return [`🌡️ ${main}`, `💧 Cl: ${cloro ?? '-'}`, `🧪 pH: ${ph ?? '-'}`];
  if (kind === 'caldo') return [`🏁 ${spoken('Fine', 'End')}: ${main}`, `⏱️ ${minuti_ciclo ?? '-'}'`];
  if (kind === 'ambiente')
    return [
      main,
      ...(isMeasured(umidita) ? [`💧 ${umidita}`] : []),
      ...(isMeasured(lux) ? [`☀️ ${lux}`] : []),
    ];
  return [main];
}

/**
 * The stored outcome without its symbol, since the colour shows the same. If no outcome is stored, a reading with a
 * corrective action counts as not compliant.
 */
export const outcomeOf = ({ stato, azione_correttiva }: Pick<StoredReading, 'stato' | 'azione_correttiva'>) =>
  stato?.replace(/^(✅|⚠️|⛔) /u, '') || (azione_correttiva ? 'NON CONFORME' : 'CONFORME');

export const momentOf = ({ data_stringa, timestamp }: StoredReading) =>
  recordedAt(timestamp, data_stringa) || 'N/D';
