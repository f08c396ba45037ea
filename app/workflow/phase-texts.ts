import { spoken, text } from '../shell/dictionary';
import type { Schedule } from './schedule-record';

/** How a phase is called in a heading. */
export function phaseName(phase: string, { daily_mode }: Schedule): string {
  if (phase === 'APERTURA' && daily_mode) return text('js_fase_unica');
  const english: Partial<Record<string, string>> = {
    APERTURA: 'OPENING',
    TURNO: 'SHIFT',
    CHIUSURA: 'CLOSING',
  };
  return spoken(phase, english[phase] ?? phase);
}
