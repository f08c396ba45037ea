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

/** How far off a device was when it last heard the server, for its next start without a network. */
const KEPT = 'zelu_clock';

const DAY = 86_400_000;

/** By how much this device is ahead of the server, in milliseconds; `null` until it has ever heard it. */
let ahead: number | null = remembered();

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
  const told = Date.parse(headers.get('date') ?? '') + Number(headers.get('age') ?? 0) * 1000;
  if (!told || heard < asked || heard - asked > LONGEST_ANSWER) return;
  const before = clockState();
  if (ahead === null || Math.abs(heard - told - ahead) > 2000) {
    ahead = heard - told;
    globalThis.localStorage?.setItem(KEPT, String(ahead));
  }
  if (clockState() !== before) for (const tell of readers) tell();
}

const readers: (() => void)[] = [];

/** Lets a screen know when this device's clock turns out to be right or wrong. */
export const whenClockIsKnown = (tell: () => void) => void readers.push(tell);

function remembered() {
  const kept = Number.parseInt(globalThis.localStorage?.getItem(KEPT) ?? '', 10);
  return Number.isNaN(kept) ? null : kept;
}

/** Whether this device knows what time it is for the company. */
export function clockState(): 'right' | 'wrong' | 'unknown' {
  const now = new Date();
  if (-now.getTimezoneOffset() * 60_000 !== offsetAt(now.getTime())) return 'wrong';
  if (ahead === null) return 'unknown';
  return isOff() ? 'wrong' : 'right';
}

const isOff = () => Math.abs(ahead ?? 0) >= TOLERANCE;

/** This moment by the server's clock. */
export const serverNow = () => new Date(Date.now() - (ahead ?? 0));

/** This moment for a store: by the clock of its device, as long as that is not known to be wrong. */
export const storeNow = () => (isOff() ? serverNow() : new Date());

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
  const shown = Date.parse(day) + hour * 3_600_000;
  const [before, after] = [offsetAt(shown - DAY), offsetAt(shown + DAY)];
  // An hour that comes twice is the first one, and one that is left out the hour after it.
  const isAfter = offsetAt(shown - before) !== before && offsetAt(shown - after) === after;
  return new Date(shown - (isAfter ? after : before));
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
