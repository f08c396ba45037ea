import type { ReceiptLine, VisualCheck } from './receipt-record';

/** How much warmer than ideal a product may arrive, in °C. */
const TOLERANCE = 3;

/** Without a temperature or an ideal one, a product always passes. */
export const isColdEnough = (temperature: number | null, ideal: number | null) =>
  temperature === null || ideal === null || withoutFloatError(temperature - ideal) <= TOLERANCE;

/** Removes floating-point errors, which must not get a delivery rejected. */
const withoutFloatError = (difference: number) => Math.round(difference * 10_000) / 10_000;

export type Outcome = 'CONFORME' | 'NON CONFORME / ATTENZIONE';

/** The lorry's temperatures are recorded but do not count, since the goods themselves are measured. */
export const outcomeOf = (lines: ReceiptLine[], checks: VisualCheck[]): Outcome =>
  lines.every(({ compliant }) => compliant) && checks.every(({ checked }) => checked)
    ? 'CONFORME'
    : 'NON CONFORME / ATTENZIONE';

/** Whether a stored outcome says that a delivery was in order. */
export const wasInOrder = (outcome: string | undefined) =>
  Boolean(outcome?.includes('CONFORME')) && !outcome?.includes('NON');
