import { get, set } from 'idb-keyval';
import {
  countMovementsBefore,
  type LinenRecord,
  readAllMovements,
  readMovementsSince,
} from '../../hotel/laundry/linen-record';
import { booked, type Circumstances, EMPTY_BOOK, kindsIn, type LinenBook } from './linen';

/** What this device has worked out of all movements from before a moment. */
interface Kept {
  before: number;
  /** How many there were: where the server counts others, some have come late or are gone. */
  count: number;
  /** What their places were taken for. */
  kinds: string;
  book: LinenBook;
}

const KEPT = 'linen of the company';

/** After so long, hardly a device still brings what it has recorded without a network. */
const SETTLED = 7 * 86_400_000;

/**
 * Where linen is, as all movements ever made tell it. After years these are hundreds of thousands: whoever has looked
 * before reads the latest only, and goes on from what the earlier ones have come to.
 */
export async function readBook(company: Circumstances): Promise<LinenBook> {
  const kept = await get<Kept>(KEPT).catch(console.warn);
  if (kept && kept.kinds === kindsIn(kept.book, company)) {
    const [latest, count] = await Promise.all([
      readMovementsSince(kept.before),
      countMovementsBefore(kept.before),
    ]);
    if (count === kept.count) return bookAndKeep(latest, company, kept);
  }
  return bookAndKeep(await readAllMovements(), company);
}

function bookAndKeep(
  movements: LinenRecord[],
  company: Circumstances,
  kept: Omit<Kept, 'kinds'> = { before: 0, count: 0, book: EMPTY_BOOK },
) {
  const before = Math.max(kept.before, +company.today - SETTLED);
  const isLatest = ({ timestamp }: LinenRecord) => timestamp >= before;
  const settled = movements.filter((movement) => !isLatest(movement));
  const book = booked(kept.book, settled, company);
  if (before > kept.before) {
    // The server counts no record without a moment.
    const count = kept.count + settled.filter(({ timestamp }) => timestamp < before).length;
    set(KEPT, { before, count, kinds: kindsIn(book, company), book } satisfies Kept).catch(console.warn);
  }
  return booked(book, movements.filter(isLatest), company);
}
