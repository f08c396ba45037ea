import { asText } from '../../ground/stored';
import { spoken, text } from '../../shell/dictionary';
import { translateDBValue } from '../../shell/print-texts';
import type { StoredChecklist } from '../checklist-record';
import { phaseName } from '../phase-texts';

/** The displayed name of a recorded phase. In hotel rooms, phases have names of their own. */
export function archivedPhase(phase: string, isRoom: boolean): string {
  if (!isRoom) return translateDBValue(phase);
  const stored = phase.toUpperCase();
  if (stored.includes('APERTURA')) return spoken('PULIZIA COMPLETA (Arrivo)', 'FULL CLEANING (Arrival)');
  const cleaning = (['HK_PARTENZA', 'HK_FERMATA'] as const).find((part) => stored.includes(part));
  return cleaning ? phaseName(cleaning, {}) : stored;
}

/** The questions that staff answered with "no", and their reasons. Older records hold no reasons. */
export const failedChecks = ({ checklist }: Pick<StoredChecklist, 'checklist'>) =>
  Object.entries(checklist as Record<string, boolean | { status?: boolean; note?: unknown } | null>).flatMap(
    ([check, answer]) => {
      const { status, note } = typeof answer === 'object' ? (answer ?? {}) : { status: answer };
      return status === false ? [{ check, reason: asText(note) ?? '' }] : [];
    },
  );

/** The outcome of a phase, with its colour. */
export function outcomeOf(
  record: Pick<StoredChecklist, 'checklist' | 'is_lost' | 'giustificata'>,
): [words: string, tone: 'ok' | 'warn' | 'bad'] {
  if (record.is_lost)
    return record.giustificata
      ? [spoken('⚠️ GIUSTIFICATA', '⚠️ JUSTIFIED'), 'warn']
      : [spoken('❌ PERSA', '❌ MISSED'), 'bad'];
  return failedChecks(record).length
    ? [`⚠️ ${text('js_anomalie')}`, 'bad']
    : [`✅ ${text('js_perfetto')}`, 'ok'];
}
