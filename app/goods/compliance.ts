import type { ReceiptLine, VisualCheck } from './receipt-record';

/** How much warmer than its ideal temperature a product may arrive. */
const TOLERANCE = 3;

/** What has no temperature, or no ideal one, is never too warm. */
export const isColdEnough = (temperature: number | null, ideal: number | null) =>
  temperature === null || ideal === null || inTenThousandths(temperature - ideal) <= TOLERANCE;

/** Computers do not subtract decimals exactly, and a hundredth of nothing must not send a lorry back. */
const inTenThousandths = (difference: number) => Math.round(difference * 10_000) / 10_000;

export type Outcome = 'CONFORME' | 'NON CONFORME / ATTENZIONE';

/** The temperatures of the lorry are noted, but they do not count: the goods themselves were measured. */
export const outcomeOf = (lines: ReceiptLine[], checks: VisualCheck[]): Outcome =>
  lines.every(({ compliant }) => compliant) && checks.every(({ checked }) => checked)
    ? 'CONFORME'
    : 'NON CONFORME / ATTENZIONE';

/** Whether a delivery was in order, by its stored words. One without any was not. */
export const wasInOrder = (outcome: string | undefined) =>
  Boolean(outcome?.includes('CONFORME')) && !outcome?.includes('NON');
