import { spoken, text } from '../shell/dictionary';
import type { PhaseKey, Schedule } from './schedule-record';

/** The displayed names of the phases, in Italian and English. */
const NAMES = new Map(
  Object.entries<[italian: string, english: string]>({
    APERTURA: ['APERTURA', 'OPENING'],
    TURNO: ['TURNO', 'SHIFT'],
    CHIUSURA: ['CHIUSURA', 'CLOSING'],
    HK_FERMATA: ['RASSETTO FERMATA', 'STAY-OVER TIDY'],
    HK_PARTENZA: ['PULIZIA PARTENZA', 'DEPARTURE CLEANING'],
    INIZIO_CORSA: ['INIZIO CORSA', 'START OF ROUTE'],
    SOSTA: ['SOSTA', 'STOP'],
    DESTINAZIONE: ['DESTINAZIONE', 'DESTINATION'],
    FINE_CORSA: ['FINE CORSA', 'END OF ROUTE'],
  } satisfies Record<PhaseKey, [string, string]>),
);

/** The name of a phase for a heading. */
export function phaseName(phase: string, { daily_mode }: Schedule): string {
  if (phase === 'APERTURA' && daily_mode) return text('js_fase_unica');
  return spoken(...(NAMES.get(phase) ?? ([phase, phase] as const)));
}
