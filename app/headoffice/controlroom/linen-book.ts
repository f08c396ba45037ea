import {
  countMovementsBefore,
  type LinenRecord,
  readAllMovements,
  readMovementsRepeatedly,
  readMovementsSince,
} from '../../hotel/laundry/linen-record';
import { booked, type Circumstances, EMPTY_BOOK, kindsIn, type LinenBook } from './linen';
import { type ClosedBook, keepBook, readKeptBook } from './linen-book-record';

const NOTHING: ClosedBook = { before: 0, count: 0, kinds: '[]', book: EMPTY_BOOK };

/** After so long, hardly a tablet still brings what it has recorded without a network. */
const SETTLED = 7 * 86_400_000;

/** What this page has worked out up to its day. */
let upToToday: ClosedBook | undefined;

/** A book, and the movements since it was closed. */
interface Latest {
  closed: ClosedBook;
  movements: LinenRecord[];
}

/** Reads what has been worked out and the movements since then, also before it is known what the company uses. */
export async function readLatest(): Promise<Latest | undefined> {
  const ofToday = upToToday && (await laterThan(upToToday, readMovementsRepeatedly));
  if (ofToday) return ofToday;
  const kept = await readKeptBook().catch(console.warn);
  return kept ? laterThan(kept, readMovementsSince) : undefined;
}

/**
 * Where linen is, as all movements ever made tell it. After years these are hundreds of thousands: where somebody has looked
 * before, only the latest are read, and the others go on from what the earlier ones have come to. Who is the first lets the
 * headline come before.
 */
export async function readBook(
  company: Circumstances,
  latest: Latest | undefined,
  headline: Promise<unknown>,
): Promise<LinenBook> {
  const known = latest && latest.closed.kinds === kindsIn(latest.closed.book, company) ? latest : undefined;
  if (known && known.closed === upToToday) return booked(upToToday.book, known.movements, company);
  if (!known) await headline;
  const movements = known?.movements ?? (await readAllMovements());
  const settled = close(known?.closed ?? NOTHING, movements, +company.today - SETTLED, company);
  if (settled.count !== known?.closed.count) keepBook(settled).catch(console.warn);
  upToToday = close(settled, movements.filter(since(settled)), +company.today, company);
  return booked(upToToday.book, movements.filter(since(upToToday)), company);
}

const since =
  ({ before }: Pick<ClosedBook, 'before'>) =>
  ({ timestamp }: LinenRecord) =>
    timestamp >= before;

/** The later movements, where nothing has changed about the earlier ones. */
async function laterThan(
  closed: ClosedBook,
  read: (moment: number) => Promise<LinenRecord[]>,
): Promise<Latest | undefined> {
  const [movements, count] = await Promise.all([read(closed.before), countMovementsBefore(closed.before)]);
  return count === closed.count ? { closed, movements } : undefined;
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
