/** Tells the time even if the device's clock is wrong, and computes days and hours in the company's time zone. */

/** The company's time zone, unless the installation sets another one. */
const DEFAULT_ZONE = 'Europe/Rome';

/** In ms. A clock counts as wrong if it differs from the server's by this much or more. */
const TOLERANCE = 5 * 60_000;

/**
 * Maximum response time when the clock offset is measured, in ms. During a longer wait, the device may have slept, or a
 * user may have set its clock.
 */
const MAX_RESPONSE_TIME = 10_000;

/** Key in `localStorage`: the clock offset, and the device's time when it was saved. */
const OFFSET_KEY = 'zelu_clock';

/** Key in `localStorage`: the latest time that the server has reported. A correct clock never shows an earlier one. */
const SERVER_TIME_KEY = 'zelu_hour';

const MINUTE = 60_000;
const DAY = 86_400_000;

/** How far the device's clock is ahead of the server's, in ms; `null` while unknown. */
let clockOffset: number | null = null;

/** The device's clock minus `performance.now()`, in ms. It changes when a user sets the clock or the device sleeps. */
let wallMinusMonotonic = Date.now() - performance.now();

/** The device's time when the offset was last saved. Set it to 0 to have the offset saved again. */
let offsetSavedAt = 0;

restoreOffset();

let companyFormat = wallClockFormat(DEFAULT_ZONE);

/** Sets the company's time zone. A zone that the browser does not know is ignored. */
export function setCompanyZone(zone = DEFAULT_ZONE) {
  try {
    companyFormat = wallClockFormat(zone);
    zoneOffsets.clear();
  } catch (error) {
    console.warn(error);
  }
}

/** Computes the clock offset from a server's answer. `requestedAt` is the device's time when it sent the request. */
export function detectClockOffset(headers: Headers, requestedAt: number) {
  const receivedAt = Date.now();
  const serverTime = Date.parse(headers.get('date') ?? '') + Number(headers.get('age') ?? 0) * 1000;
  if (!serverTime || receivedAt < requestedAt || receivedAt - requestedAt > MAX_RESPONSE_TIME) return;
  if (isServerClockReset(serverTime)) clockOffset = null;
  else {
    if (currentOffset() === null || Math.abs(receivedAt - serverTime - clockOffset!) > 2000) {
      clockOffset = receivedAt - serverTime;
      offsetSavedAt = 0;
    }
    // Save a server time that is earlier than the last one only if the device's clock agrees: after a power cut, the
    // server's clock may be wrong.
    if (serverTime >= latestServerTime() + MINUTE || (serverTime < latestServerTime() && !isClockWrong()))
      saveLocally(SERVER_TIME_KEY, String(serverTime));
  }
  handleClockChange();
}

/** The latest time that the server has reported, in epoch ms; 0 if there is none. */
const latestServerTime = () => Number(globalThis.localStorage?.getItem(SERVER_TIME_KEY));

/**
 * Whether the server's clock was reset to a past date, for instance by a power cut. Returns `false` if the device's
 * clock is also behind `latestServerTime`, since that time may be wrong instead.
 */
const isServerClockReset = (serverTime: number) => {
  const past = latestServerTime() - TOLERANCE;
  return serverTime < past && Date.now() >= past;
};

/**
 * Calls the listeners if the clock's state has changed, and saves the offset for the next start. Has to be called
 * regularly.
 */
export function handleClockChange() {
  const state = clockState();
  const now = Date.now();
  if (
    clockOffset !== null &&
    (!offsetSavedAt || (isClockWrong() && Math.abs(now - offsetSavedAt) >= MINUTE))
  ) {
    offsetSavedAt = now;
    saveLocally(OFFSET_KEY, `${clockOffset} ${now}`);
  }
  if (state === reportedState) return;
  reportedState = state;
  for (const tell of listeners) tell();
}

function saveLocally(name: string, value: string) {
  try {
    globalThis.localStorage?.setItem(name, value);
  } catch (error) {
    // The device is full: without a saved offset, the next start has to ask the server again.
    console.warn(error);
  }
}

const listeners: (() => void)[] = [];

let reportedState: ReturnType<typeof clockState> | undefined;

export const whenClockStateChanges = (tell: () => void) => void listeners.push(tell);

function restoreOffset() {
  const written = globalThis.localStorage?.getItem(OFFSET_KEY) ?? '';
  const kept = Number.parseInt(written, 10);
  if (Number.isNaN(kept)) return;
  clockOffset = kept;
  dropOffsetIfClockWasSet(Date.now() - Number(written.split(' ')[1] ?? Date.now()), Number.POSITIVE_INFINITY);
}

/**
 * The clock offset. `null` if it is unknown, or if a user seems to have set the device's clock: with the old offset,
 * every record would get a wrong time.
 */
function currentOffset() {
  const now = Date.now() - performance.now();
  dropOffsetIfClockWasSet(now - wallMinusMonotonic, 0);
  wallMinusMonotonic = now;
  return clockOffset;
}

/**
 * Forgets the clock offset if a user seems to have set the device's clock. Most jumps forward only mean that the device
 * has slept. `maxIdle` is how long the device may have been switched off, in ms.
 */
function dropOffsetIfClockWasSet(jump: number, maxIdle: number) {
  if (clockOffset === null) return;
  const newOffset = clockOffset + jump;
  const isCorrected = clockOffset <= -TOLERANCE && newOffset > -TOLERANCE && newOffset < TOLERANCE + maxIdle;
  if (jump > -MINUTE && !isCorrected) return;
  clockOffset = null;
  globalThis.localStorage?.removeItem(OFFSET_KEY);
}

/** Whether the device's clock and time zone are right for the company. */
export function clockState(): 'right' | 'wrong' | 'unknown' {
  const now = new Date();
  if (-now.getTimezoneOffset() * 60_000 !== zoneOffsetAt(now.getTime())) return 'wrong';
  if (currentOffset() === null) return 'unknown';
  return isClockWrong() ? 'wrong' : 'right';
}

/**
 * Whether the device's clock seems to be behind: it shows an earlier time than the server once did, and the offset is
 * unknown.
 */
export const showsThePast = () => currentOffset() === null && Date.now() < latestServerTime() - TOLERANCE;

const isClockWrong = () => Math.abs(currentOffset() ?? 0) >= TOLERANCE;

/** The server's current time, or the device's while the offset is unknown. */
export const serverNow = () => new Date(Date.now() - (currentOffset() ?? 0));

/**
 * The earlier of the device's and the server's time, or 1970 while the server's is unknown. With it, no phase counts as
 * missed only because one clock is ahead.
 */
export const timeOnBothClocks = () =>
  new Date(currentOffset() === null ? 0 : Math.min(Date.now(), +serverNow()));

/** The current time for a store's records: the device's own, unless its clock is known to be wrong. */
export const storeNow = () => (isClockWrong() ? serverNow() : new Date());

/**
 * Whether the time of a past event lies 5 minutes or more in the future, because it was recorded with a wrong clock.
 * `false` while the offset is unknown, since this device's own clock may be wrong.
 */
export const isInFuture = (moment: Date | number) =>
  currentOffset() !== null && +moment >= +serverNow() + TOLERANCE;

/*
 * The company's calendar. A day is `YYYY-MM-DD`, and begins at midnight in the company's time zone.
 */

/** Returns a `Date` whose UTC fields show the company's local time. */
export const companyClock = (moment: Date | number) => new Date(+moment + zoneOffsetAt(+moment));

export const companyDay = (moment: Date | number = serverNow()) =>
  companyClock(moment).toISOString().slice(0, 10);

/** The company's local time, such as `09:15`. */
export const companyTime = (moment: Date | number) => companyClock(moment).toISOString().slice(11, 16);

/** The day that is `distance` days later, or earlier if it is negative. */
export const dayAfter = (day: string, distance = 1) =>
  new Date(Date.parse(day) + distance * DAY).toISOString().slice(0, 10);

/** The moment when it is `hour` o'clock in the company's time zone: 9.5 is 09:30, and 26 is 02:00 on the next day. */
export function companyHour(day: string, hour: number): Date {
  const shown = Date.parse(day) + Math.round(hour * 3_600_000);
  const [before, after] = [zoneOffsetAt(shown - DAY), zoneOffsetAt(shown + DAY)];
  // In the nights of the clock change: if the hour comes twice, use the first; if it is skipped, use the one after it.
  const isAfter = zoneOffsetAt(shown - before) !== before && zoneOffsetAt(shown - after) === after;
  return new Date(shown - (isAfter ? after : before));
}

/** The moment at which the company's clock shows a time such as `20:30`. */
export function companyMoment(day: string, time: string) {
  const [hours, minutes] = time.split(':').map(Number);
  return companyHour(day, hours! + minutes! / 60);
}

/** The first and the last millisecond of a period of days, or of months (`YYYY-MM`), in the company's time zone. */
export const companyPeriod = (first: string, last = first): [from: Date, to: Date] => [
  companyHour(first.length === 7 ? `${first}-01` : first, 0),
  new Date(+companyHour(last.length === 7 ? monthAfter(last) : dayAfter(last), 0) - 1),
];

/** Four days after the 28th it is always the next month. */
const monthAfter = (month: string) => `${dayAfter(`${month}-28`, 4).slice(0, 7)}-01`;

/** UTC offsets are cached in steps of this length, in ms: an offset never changes within a quarter of an hour. */
const ZONE_STEP = 15 * 60_000;
const zoneOffsets = new Map<number, number>();

/** The company's UTC offset, in ms. */
function zoneOffsetAt(moment: number) {
  const quarter = Math.floor(moment / ZONE_STEP);
  const known = zoneOffsets.get(quarter);
  if (known !== undefined) return known;
  if (zoneOffsets.size > 10_000) zoneOffsets.clear();
  const offset = computeZoneOffset(moment);
  zoneOffsets.set(quarter, offset);
  return offset;
}

function computeZoneOffset(moment: number) {
  // `format` would throw for an invalid date. With an offset of 0, the date simply stays invalid.
  if (Number.isNaN(new Date(moment).getTime())) return 0;
  const [day, month, year, hour, minute, second] = companyFormat.format(moment).match(/\d+/g)!.map(Number);
  return Date.UTC(year!, month! - 1, day, hour, minute, second) - Math.floor(moment / 1000) * 1000;
}

function wallClockFormat(timeZone: string) {
  const figure = '2-digit';
  return new Intl.DateTimeFormat('en-GB', {
    ...{ timeZone, hourCycle: 'h23', year: 'numeric', month: figure, day: figure },
    ...{ hour: figure, minute: figure, second: figure },
  });
}
