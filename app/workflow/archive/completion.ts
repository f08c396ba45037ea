import { asMap, asRecords } from '../../ground/stored';
import type { RegisterRecord } from '../../register/register-record';
import { isRowCompliant, nameOf, type StoredRow } from '../../register/register-rows';
import type { Checklists } from '../checks-record';
import { questionsOf } from '../signing/phase-tasks';

/** The fields of a register record that the summary of a store's day needs. */
export type DayRecord = Partial<RegisterRecord> & {
  fase?: string;
  esecutore?: string;
  dati?: StoredRow[];
};

export const PHASES = ['APERTURA', 'TURNO', 'CHIUSURA'] as const;
type Phase = (typeof PHASES)[number];

/** The entries in a phase's record (`dati`), such as answered questions; `undefined` if it has no such list. */
export const rowsOf = ({ dati }: DayRecord) =>
  asMap(dati) || Array.isArray(dati) ? asRecords<StoredRow>(dati) : undefined;

const plain = (text: string) => text.trim().toLowerCase();

/**
 * How much of each phase is completed, in %; `null` for a phase without questions. A question that was moved to another
 * phase counts there.
 */
export function completion(
  records: readonly DayRecord[],
  checklists: Checklists,
): Record<Phase, number | null> {
  const phaseOfCheck = new Map(
    Object.entries(checklists).flatMap(([phase, checks]) => checks.map(({ text }) => [plain(text), phase])),
  );
  const done = new Map<string, number>();
  const count = (phase: string, checks: number) => done.set(phase, (done.get(phase) ?? 0) + checks);
  // Count only the questions of a phase. Readings are not counted as done below, so with them the phase would seem
  // incomplete.
  const expected = (phase: string) => new Set(questionsOf(checklists[phase] ?? [])).size;

  for (const record of records) {
    const phase = String(record.fase).toUpperCase();
    const rows = rowsOf(record);
    if (rows) {
      for (const row of rows)
        if (row.tipo !== 'prodotto' && row.tipo !== 'macchinari' && isRowCompliant(row))
          count(phaseOfCheck.get(plain(nameOf(row))) ?? phase, 1);
    } else if (record.type === 'checklist' && record.esito === 'COMPLETED') count(phase, expected(phase));
  }
  const share = (phase: Phase) =>
    expected(phase) ? Math.min(100, Math.round(((done.get(phase) ?? 0) / expected(phase)) * 100)) : null;
  return { APERTURA: share('APERTURA'), TURNO: share('TURNO'), CHIUSURA: share('CHIUSURA') };
}

export const toneOf = (share: number) => (share === 100 ? 'ok' : share > 40 ? 'warn' : 'bad');
