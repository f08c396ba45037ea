import {
  countMovementsBefore,
  type LinenRecord,
  readAllMovements,
  readMovementsAgain,
  readMovementsSince,
} from '../../hotel/laundry/linen-record';
import { booked, type Circumstances, EMPTY_BOOK, kindsIn, type LinenBook } from './linen';
import { type ClosedBook, keepBook, readKeptBook } from './linen-book-record';

const NOTHING: ClosedBook = { before: 0, count: 0, kinds: '[]', book: EMPTY_BOOK };

/** After so long, hardly a tablet still brings what it has recorded without a network. */
const SETTLED = 7 * 86_400_000;

/** What this page has worked out up to its day. */
let upToToday: ClosedBook | undefined;

/**
 * Where linen is, as all movements ever made tell it. After years these are hundreds of thousands: where somebody has looked
 * before, only the latest are read, and the others go on from what the earlier ones have come to. Who is the first lets the
 * headline come before.
 */
export async function readBook(company: Circumstances, headline: Promise<unknown>): Promise<LinenBook> {
  const ofToday = await laterThan(upToToday, company, readMovementsAgain);
  if (ofToday) return booked(upToToday!.book, ofToday, company);

  const kept = await readKeptBook().catch(console.warn);
  const latest = await laterThan(kept || undefined, company, readMovementsSince);
  if (!latest) await headline;
  const movements = latest ?? (await readAllMovements());
  const settled = close((latest && kept) ?? NOTHING, movements, +company.today - SETTLED, company);
  if (!latest || settled.count !== kept?.count) keepBook(settled).catch(console.warn);
  upToToday = close(settled, movements.filter(since(settled)), +company.today, company);
  return booked(upToToday.book, movements.filter(since(upToToday)), company);
}

const since =
  ({ before }: Pick<ClosedBook, 'before'>) =>
  ({ timestamp }: LinenRecord) =>
    timestamp >= before;

/** The later movements, where nothing has changed about the earlier ones. */
async function laterThan(
  closed: ClosedBook | undefined,
  company: Circumstances,
  read: (moment: number) => Promise<LinenRecord[]>,
) {
  if (!closed || closed.kinds !== kindsIn(closed.book, company)) return undefined;
  const [later, count] = await Promise.all([read(closed.before), countMovementsBefore(closed.before)]);
  return count === closed.count ? later : undefined;
}

/** Goes on to another moment, with the movements since the last one. */
function close(
  last: ClosedBook,
  movements: LinenRecord[],
  moment: number,
  company: Circumstances,
): ClosedBook {
  const before = Math.max(last.before, moment);
  const isLater = since({ before });
  const earlier = movements.filter((movement) => !isLater(movement));
  const book = booked(last.book, earlier, company);
  // The server counts no record without a moment.
  const count = last.count + earlier.filter(({ timestamp }) => timestamp < before).length;
  return { before, count, kinds: kindsIn(book, company), book };
}
