/**
 * What time it is. A device may be wrong about the hour, or stand in another part of the world: here is known how far it
 * is off the server, and which day it is for the company.
 */

/** The company's time zone, where the installation names no other. */
const USUAL_ZONE = 'Europe/Rome';

/** From when on a clock is wrong. */
const TOLERANCE = 5 * 60_000;

/** An answer that took longer than this tells little: the device has slept, or somebody has set its clock meanwhile. */
const LONGEST_ANSWER = 10_000;

/** How far off a device was when it last heard the server, and what it showed when it was last in use: for its next start. */
const KEPT = 'zelu_clock';

/** The latest moment that the server has told: no clock that is right can show an earlier one. */
const TOLD = 'zelu_hour';

const MINUTE = 60_000;
const DAY = 86_400_000;

/** By how much this device is ahead of the server, in milliseconds; `null` until it has ever heard it. */
let ahead: number | null = null;

/** How much less than the device's own a clock shows that nobody can set. It may stand still while the device sleeps. */
let lag = Date.now() - performance.now();

/** When it was last written down what this device shows. */
let noted = 0;

remember();

let wall = wallClockIn(USUAL_ZONE);

/** Sets the company's time zone. One that this browser does not know changes nothing. */
export function setCompanyZone(zone = USUAL_ZONE) {
  try {
    wall = wallClockIn(zone);
    offsets.clear();
  } catch (error) {
    console.warn(error);
  }
}

/** Takes the server's hour from an answer that was asked for at a moment of this device. A cache says how old its is. */
export function hearTheHour(headers: Headers, asked: number) {
  const heard = Date.now();
  const answered = Date.parse(headers.get('date') ?? '') + Number(headers.get('age') ?? 0) * 1000;
  if (!answered || heard < asked || heard - asked > LONGEST_ANSWER) return;
  if (hasGoneBack(answered)) ahead = null;
  else {
    if (off() === null || Math.abs(heard - answered - ahead!) > 2000) {
      ahead = heard - answered;
      noted = 0;
    }
    // An earlier moment than before takes two who say so: server and device may both have been without power for months.
    if (answered >= toldLast() + MINUTE || (answered < toldLast() && !isOff())) keep(TOLD, String(answered));
  }
  heedTheClock();
}

/** What the server has told last, in epoch milliseconds. It stays when a clock is set. */
const toldLast = () => Number(globalThis.localStorage?.getItem(TOLD));

/**
 * Whether the server shows a moment that is over, as after a power cut where the battery of its clock is empty: then nobody knows
 * the hour but this device. Where that shows one that is over too, the server's word before was the wrong one.
 */
const hasGoneBack = (answered: number) => {
  const past = toldLast() - TOLERANCE;
  return answered < past && Date.now() >= past;
};

/** Has to be called now and then: tells the screens what has become of the clock, and writes it down for the next start. */
export function heedTheClock() {
  const state = clockState();
  const now = Date.now();
  if (ahead !== null && (!noted || (isOff() && Math.abs(now - noted) >= MINUTE))) {
    noted = now;
    keep(KEPT, `${ahead} ${now}`);
  }
  if (state === told) return;
  told = state;
  for (const tell of readers) tell();
}

function keep(name: string, value: string) {
  try {
    globalThis.localStorage?.setItem(name, value);
  } catch (error) {
    // A device without room for it asks the server again.
    console.warn(error);
  }
}

const readers: (() => void)[] = [];

/** What they have last been told. */
let told: ReturnType<typeof clockState> | undefined;

/** Lets a screen know when this device's clock turns out to be right or wrong. */
export const whenClockIsKnown = (tell: () => void) => void readers.push(tell);

function remember() {
  const written = globalThis.localStorage?.getItem(KEPT) ?? '';
  const kept = Number.parseInt(written, 10);
  if (Number.isNaN(kept)) return;
  ahead = kept;
  forgetIfSet(Date.now() - Number(written.split(' ')[1] ?? Date.now()), Number.POSITIVE_INFINITY);
}

/**
 * By how much this device is ahead, as long as nobody has set its clock since: a wrong one is corrected, and what was true of
 * it would then make each record wrong. Only the server knows it again.
 */
function off() {
  const now = Date.now() - performance.now();
  forgetIfSet(now - lag, 0);
  lag = now;
  return ahead;
}

/**
 * A clock that went on by so much more than it should was set if it went back, or if it may be right now. Else the device has
 * slept. `idle` says how long it may have been out of use beside that.
 */
function forgetIfSet(jump: number, idle: number) {
  if (ahead === null) return;
  const left = ahead + jump;
  const isCorrected = ahead <= -TOLERANCE && left > -TOLERANCE && left < TOLERANCE + idle;
  if (jump > -MINUTE && !isCorrected) return;
  ahead = null;
  globalThis.localStorage?.removeItem(KEPT);
}

/** Whether this device knows what time it is for the company. */
export function clockState(): 'right' | 'wrong' | 'unknown' {
  const now = new Date();
  if (-now.getTimezoneOffset() * 60_000 !== offsetAt(now.getTime())) return 'wrong';
  if (off() === null) return 'unknown';
  return isOff() ? 'wrong' : 'right';
}

/**
 * Whether this device shows a moment that is over, while nobody can tell it the hour: as after its battery was empty, where there
 * is no network.
 */
export const showsThePast = () => off() === null && Date.now() < toldLast() - TOLERANCE;

const isOff = () => Math.abs(off() ?? 0) >= TOLERANCE;

/** This moment by the server's clock. */
export const serverNow = () => new Date(Date.now() - (off() ?? 0));

/**
 * What lies before this moment is past by the server's clock and by the device's own. Where the two differ, one of them is wrong,
 * and nobody knows which: what can only be written once waits until both have come so far.
 */
export const surelyNow = () => new Date(off() === null ? 0 : Math.min(Date.now(), +serverNow()));

/** This moment for a store: by the clock of its device, as long as that is not known to be wrong. */
export const storeNow = () => (isOff() ? serverNow() : new Date());

/**
 * Whether a moment is still to come at which something was done. A clock was wrong that day, perhaps the server's: when it
 * was done nobody knows. A device that has never heard the server may be the one that is behind. What a colleague has just
 * done may be ahead of this device by more than the tolerance, never of the server.
 */
export const isToCome = (moment: Date | number) => off() !== null && +moment >= +serverNow() + TOLERANCE;

/*
 * The company's calendar. A day is `YYYY-MM-DD`, and begins at midnight where the company is, whatever the zone of the
 * device that asks.
 */

/** What the company's clock and calendar show at a moment: a date of which only the parts in Greenwich tell it. */
export const companyClock = (moment: Date | number) => new Date(+moment + offsetAt(+moment));

/** The company's day of a moment. */
export const companyDay = (moment: Date | number = serverNow()) =>
  companyClock(moment).toISOString().slice(0, 10);

/** What the company's clock shows at a moment, as 09:15. */
export const companyTime = (moment: Date | number) => companyClock(moment).toISOString().slice(11, 16);

/** The day that lies so many days after another one, or before it. */
export const dayAfter = (day: string, distance = 1) =>
  new Date(Date.parse(day) + distance * DAY).toISOString().slice(0, 10);

/** The moment at which the company's clock strikes an hour of a day. Hours from 24 on are those of the next day. */
export function companyHour(day: string, hour: number): Date {
  const shown = Date.parse(day) + Math.round(hour * 3_600_000);
  const [before, after] = [offsetAt(shown - DAY), offsetAt(shown + DAY)];
  // An hour that comes twice is the first one, and one that is left out the hour after it.
  const isAfter = offsetAt(shown - before) !== before && offsetAt(shown - after) === after;
  return new Date(shown - (isAfter ? after : before));
}

/** The moment at which the company's clock shows a time of a day, as 20:30. */
export function companyMoment(day: string, time: string) {
  const [hours, minutes] = time.split(':').map(Number);
  return companyHour(day, hours! + minutes! / 60);
}

/** The first and the last millisecond of the company's days or months (`YYYY-MM`), from the first to the last one. */
export const companyPeriod = (first: string, last = first): [from: Date, to: Date] => [
  companyHour(first.length === 7 ? `${first}-01` : first, 0),
  new Date(+companyHour(last.length === 7 ? monthAfter(last) : dayAfter(last), 0) - 1),
];

/** The first day of the next month: the 28th of a month is less than four days from its end. */
const monthAfter = (month: string) => `${dayAfter(`${month}-28`, 4).slice(0, 7)}-01`;

/** No clock is changed within a quarter of an hour; thousands of records ask for the same ones. */
const QUARTER = 15 * 60_000;
const offsets = new Map<number, number>();

/** How far the company's clock is ahead of Greenwich at a moment, in milliseconds. */
function offsetAt(moment: number) {
  const quarter = Math.floor(moment / QUARTER);
  const known = offsets.get(quarter);
  if (known !== undefined) return known;
  if (offsets.size > 10_000) offsets.clear();
  const offset = readOffset(moment);
  offsets.set(quarter, offset);
  return offset;
}

function readOffset(moment: number) {
  // What is no moment stays none.
  if (Number.isNaN(new Date(moment).getTime())) return 0;
  const [day, month, year, hour, minute, second] = wall.format(moment).match(/\d+/g)!.map(Number);
  return Date.UTC(year!, month! - 1, day, hour, minute, second) - Math.floor(moment / 1000) * 1000;
}

function wallClockIn(timeZone: string) {
  const figure = '2-digit';
  return new Intl.DateTimeFormat('en-GB', {
    ...{ timeZone, hourCycle: 'h23', year: 'numeric', month: figure, day: figure },
    ...{ hour: figure, minute: figure, second: figure },
  });
}
