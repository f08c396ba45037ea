import type { ReceiptLine, VisualCheck } from './receipt-record';

/** A product may arrive this much warmer than its ideal temperature, in °C. */
const TOLERANCE = 3;

/** Whether a product is cold enough. Without a measured or an ideal temperature, it always counts as cold enough. */
export const isColdEnough = (temperature: number | null, ideal: number | null) =>
  temperature === null || ideal === null || withoutFloatError(temperature - ideal) <= TOLERANCE;

/** Rounds a difference: a floating-point error must not make a delivery non-compliant. */
const withoutFloatError = (difference: number) => Math.round(difference * 10_000) / 10_000;

export type Outcome = 'CONFORME' | 'NON CONFORME / ATTENZIONE';

/**
 * Returns the outcome of a delivery. The lorry's temperatures do not count, since the goods themselves are measured.
 */
export const outcomeOf = (lines: ReceiptLine[], checks: VisualCheck[]): Outcome =>
  lines.every(({ compliant }) => compliant) && checks.every(({ checked }) => checked)
    ? 'CONFORME'
    : 'NON CONFORME / ATTENZIONE';

/** Whether a stored outcome says that a delivery was compliant. */
export const wasInOrder = (outcome: string | undefined) =>
  Boolean(outcome?.includes('CONFORME')) && !outcome?.includes('NON');
