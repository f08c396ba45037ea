import {
  countMovementsBefore,
  type LinenRecord,
  readAllMovements,
  readMovementsRepeatedly,
  readMovementsSince,
} from '../../hotel/laundry/linen-record';
import { addMovements, EMPTY_BOOK, kindsIn, type LinenBook, type LinenContext } from './linen';
import { type ClosedBook, readSavedBook, saveBook } from './linen-book-record';

const NOTHING: ClosedBook = { before: 0, count: 0, kinds: '[]', book: EMPTY_BOOK };

/**
 * Only linen movements older than this, in ms, go into the saved stocks: tablets that were offline may still send newer
 * ones.
 */
const LATE_ARRIVAL_LIMIT = 7 * 86_400_000;

/** The linen stocks at the start of the day on which this page last computed them. */
let beforeToday: ClosedBook | undefined;

/** Saved linen stocks, and the movements since then. */
interface Latest {
  closed: ClosedBook;
  movements: LinenRecord[];
}

/**
 * Reads the latest saved linen stocks and the movements since then. Can start before the company's laundries are known.
 */
export async function readLatest(): Promise<Latest | undefined> {
  const ofToday = beforeToday && (await readLaterThan(beforeToday, readMovementsRepeatedly));
  if (ofToday) return ofToday;
  const kept = await readSavedBook().catch(console.warn);
  return kept ? readLaterThan(kept, readMovementsSince) : undefined;
}

/**
 * Computes where the linen is now. Starts from saved stocks, since reading the movements of all years would take long.
 */
export async function readBook(
  company: LinenContext,
  latest: Latest | undefined,
  headline: Promise<unknown>,
): Promise<LinenBook> {
  const known = latest && latest.closed.kinds === kindsIn(latest.closed.book, company) ? latest : undefined;
  if (known && known.closed === beforeToday) return addMovements(beforeToday.book, known.movements, company);
  if (!known) await headline;
  const movements = known?.movements ?? (await readAllMovements());
  const settled = close(known?.closed ?? NOTHING, movements, +company.today - LATE_ARRIVAL_LIMIT, company);
  if (settled.count !== known?.closed.count) saveBook(settled).catch(console.warn);
  beforeToday = close(settled, movements.filter(since(settled)), +company.today, company);
  return addMovements(beforeToday.book, movements.filter(since(beforeToday)), company);
}

const since =
  ({ before }: Pick<ClosedBook, 'before'>) =>
  ({ timestamp }: LinenRecord) =>
    timestamp >= before;

/** Reads the linen movements since the saved stocks. Returns `undefined` if these stocks are outdated. */
async function readLaterThan(
  closed: ClosedBook,
  read: (moment: number) => Promise<LinenRecord[]>,
): Promise<Latest | undefined> {
  const [movements, count] = await Promise.all([read(closed.before), countMovementsBefore(closed.before)]);
  return count === closed.count ? { closed, movements } : undefined;
}

/** Adds the linen movements before `moment` to the stocks. */
function close(
  last: ClosedBook,
  movements: LinenRecord[],
  moment: number,
  company: LinenContext,
): ClosedBook {
  const before = Math.max(last.before, moment);
  const isLater = since({ before });
  const earlier = movements.filter((movement) => !isLater(movement));
  const book = addMovements(last.book, earlier, company);
  // Count as the server does: it skips records without a timestamp.
  const count = last.count + earlier.filter(({ timestamp }) => timestamp < before).length;
  return { before, count, kinds: kindsIn(book, company), book };
}
