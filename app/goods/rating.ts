import type { TextKey } from '../shell/dictionary';
import { wasInOrder } from './compliance';
import type { GoodsReceipt } from './receipt-record';

/** A supplier's rating: the share of its deliveries that were compliant. */
export interface Rating {
  name: string;
  total: number;
  /** Dates of the deliveries that were not compliant, oldest first. */
  returns: Date[];
  /** Percentage of compliant deliveries. */
  score: number;
  grade: Grade;
}

type Grade = keyof typeof GRADES;

export const GRADES = {
  A: { label: 'js_eccellente', tone: 'ok' },
  B: { label: 'js_accettabile', tone: 'warn' },
  C: { label: 'js_critico', tone: 'bad' },
} as const satisfies Record<string, { label: TextKey; tone: string }>;

const gradeOf = (score: number): Grade => (score >= 95 ? 'A' : score >= 85 ? 'B' : 'C');

type Rated = Pick<GoodsReceipt, 'fornitore' | 'esito_globale' | 'timestamp'>;

/** Rates suppliers by their deliveries, and sorts them by name. "Metro" and "metro" are the same supplier. */
export function rateSuppliers(receipts: Rated[], nameless: string): Rating[] {
  const deliveries = new Map<string, Rated[]>();
  for (const receipt of receipts) {
    const name = (receipt.fornitore.trim() || nameless).toUpperCase();
    const known = deliveries.get(name);
    if (known) known.push(receipt);
    else deliveries.set(name, [receipt]);
  }
  return [...deliveries]
    .map(([name, received]) => ratingOf(name, received))
    .sort((one, other) => (one.name < other.name ? -1 : 1));
}

function ratingOf(name: string, received: Rated[]): Rating {
  const total = received.length;
  const returned = received.filter(({ esito_globale }) => !wasInOrder(esito_globale));
  const score = Math.round((100 * (total - returned.length)) / total);
  return {
    name,
    total,
    returns: returned.map(({ timestamp }) => timestamp.toDate()),
    score,
    grade: gradeOf(score),
  };
}
