import { asText } from '../../ground/stored';
import { spoken, text } from '../../shell/dictionary';
import { translateDBValue } from '../../shell/print-texts';
import type { StoredChecklist } from '../checklist-record';

/** The phases of a hotel room, by a part of their stored names. */
const ROOM_PHASES = [
  ['HK_PARTENZA', 'PULIZIA PARTENZA', 'DEPARTURE CLEANING'],
  ['HK_FERMATA', 'RASSETTO FERMATA', 'STAY-OVER TIDY'],
  ['APERTURA', 'PULIZIA COMPLETA (Arrivo)', 'FULL CLEANING (Arrival)'],
] as const;

/** How the archive calls a phase: rooms have words of their own, other stores those of the legal language. */
export function archivedPhase(phase: string, isRoom: boolean): string {
  if (!isRoom) return translateDBValue(phase);
  const stored = phase.toUpperCase();
  const [, italian, english] = ROOM_PHASES.find(([part]) => stored.includes(part)) ?? [];
  return italian ? spoken(italian, english!) : stored;
}

/** The questions that were answered with a no, and why. Older records hold the bare answers. */
export const failedChecks = ({ checklist }: Pick<StoredChecklist, 'checklist'>) =>
  Object.entries(checklist as Record<string, boolean | { status?: boolean; note?: unknown } | null>).flatMap(
    ([check, answer]) => {
      const { status, note } = typeof answer === 'object' ? (answer ?? {}) : { status: answer };
      return status === false ? [{ check, reason: asText(note) ?? '' }] : [];
    },
  );

/** How a phase went, in a word and its colour. */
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
