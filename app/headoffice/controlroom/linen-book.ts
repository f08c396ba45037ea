import { get, set } from 'idb-keyval';
import {
  countMovementsBefore,
  type LinenRecord,
  readAllMovements,
  readMovementsAgain,
  readMovementsSince,
} from '../../hotel/laundry/linen-record';
import { booked, type Circumstances, EMPTY_BOOK, kindsIn, type LinenBook } from './linen';

/** What all movements from before a moment have come to. */
interface Closed {
  before: number;
  /** How many there were: where the server counts others, some have come late or are gone. */
  count: number;
  /** What their places were taken for. */
  kinds: string;
  book: LinenBook;
}

const NOTHING: Closed = { before: 0, count: 0, kinds: '[]', book: EMPTY_BOOK };

/** After so long, hardly a tablet still brings what it has recorded without a network. */
const SETTLED = 7 * 86_400_000;

/** Under this name the device keeps what movements had come to by then. */
const KEPT = 'linen of the company';

/** What this page has worked out up to its day. */
let upToToday: Closed | undefined;

/**
 * Where linen is, as all movements ever made tell it. After years these are hundreds of thousands: whoever has looked
 * before reads the latest only, and goes on from what the earlier ones have come to. Who has not lets the headline come first.
 */
export async function readBook(company: Circumstances, headline: Promise<unknown>): Promise<LinenBook> {
  const ofToday = await laterThan(upToToday, company, readMovementsAgain);
  if (ofToday) return booked(upToToday!.book, ofToday, company);

  const kept = await get<Closed>(KEPT).catch(() => undefined);
  const latest = await laterThan(kept, company, readMovementsSince);
  if (!latest) await headline;
  const movements = latest ?? (await readAllMovements());
  const settled = close((latest && kept) ?? NOTHING, movements, +company.today - SETTLED, company);
  set(KEPT, settled).catch(console.warn);
  upToToday = close(settled, movements.filter(since(settled)), +company.today, company);
  return booked(upToToday.book, movements.filter(since(upToToday)), company);
}

const since =
  ({ before }: Pick<Closed, 'before'>) =>
  ({ timestamp }: LinenRecord) =>
    timestamp >= before;

/** The later movements, where nothing has changed about the earlier ones. */
async function laterThan(
  closed: Closed | undefined,
  company: Circumstances,
  read: (moment: number) => Promise<LinenRecord[]>,
) {
  if (!closed || closed.kinds !== kindsIn(closed.book, company)) return undefined;
  const [later, count] = await Promise.all([read(closed.before), countMovementsBefore(closed.before)]);
  return count === closed.count ? later : undefined;
}

/** Goes on to another moment, with the movements since the last one. */
function close(last: Closed, movements: LinenRecord[], moment: number, company: Circumstances): Closed {
  const before = Math.max(last.before, moment);
  const isLater = since({ before });
  const earlier = movements.filter((movement) => !isLater(movement));
  const book = booked(last.book, earlier, company);
  // The server counts no record without a moment.
  const count = last.count + earlier.filter(({ timestamp }) => timestamp < before).length;
  return { before, count, kinds: kindsIn(book, company), book };
}
