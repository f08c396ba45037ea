import { dayAfter, storeNow } from '../ground/clock';
import { element, field } from '../ground/page';
import { calendarDay, endOfDay, startOfDay } from '../shell/dates';

/** Periods that end today, by how many days before today they begin. */
const DAYS_BACK = { oggi: 0, settimana: 7, quindici: 15, mese: 30 };
export type Preset = keyof typeof DAYS_BACK;

/** The first and the last calendar day of a period. */
export function daysOf(preset: Preset, now = storeNow()): [first: string, last: string] {
  const today = calendarDay(now);
  return [dayAfter(today, -DAYS_BACK[preset]), today];
}

/**
 * Reads the days of a filter that begins with the last month. Days that nobody has changed go on with the calendar; one
 * that was emptied stays open until it is asked for `afresh`.
 */
export function lastMonthIn(...ids: [first: string, last: string]) {
  let usual = ['', ''];
  return (afresh = false) => {
    const now = daysOf('mese');
    for (const [index, id] of ids.entries())
      if (field(id).value === usual[index] || (afresh && !field(id).value)) field(id).value = now[index]!;
    usual = now;
    return ids.map((id) => field(id).value) as [first: string, last: string];
  };
}

/** While somebody types a year, the browser reports each figure: no record is as old as the year 20. */
export const OLDEST_DAY = '2000-01-01';

/** Without an end, the browser takes a fifth figure for a year; with one, 2026 and a slip of the finger are the year 266. */
export const LAST_DAY = '9999-12-31';

/** Marks, among the periods that a place offers, the one that it shows. */
export function markPreset(place: string, preset: Preset | null) {
  for (const button of element(place)!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(button.dataset.preset === preset);
}

/**
 * The days that a place shows: a preset, or those that were typed. A preset goes on with the calendar: on a tablet that is
 * never switched off, this morning's readings are there too.
 */
export function shownDays(place: string, ...ids: [first: string, last: string]) {
  let preset: Preset | null = null;
  const choose = (chosen: Preset | null) => {
    preset = chosen;
    markPreset(place, preset);
    if (preset) for (const [end, day] of daysOf(preset).entries()) field(ids[end]!).value = day;
  };
  return {
    choose,
    get preset() {
      return preset;
    },
    /** The first and the last of them. Where nobody has chosen any they are the usual ones, or empty. */
    days(usual?: Preset) {
      if (preset) choose(preset);
      if (usual) for (const [end, day] of daysOf(usual).entries()) field(ids[end]!).value ||= day;
      return ids.map((id) => field(id).value) as [first: string, last: string];
    },
  };
}

/** The days that all views of the store's register show. */
export const registerDays = shownDays('local-reg-controls', 'filter-date-start', 'filter-date-end');

/** Whether a period up to today was shown, and today is over. */
export const isDayOver = () =>
  registerDays.preset !== null && field('filter-date-end').value !== calendarDay();

let beginningOfWork = () => startOfDay();

/** Takes in when the working day of the open store has begun: its evening may end after midnight. */
export const readBeginningFrom = (began: typeof beginningOfWork) => {
  beginningOfWork = began;
};

/** The same, from the first moment to the last. As long as the evening before is still at work, it belongs to today. */
export function registerPeriod(): { from: Date; to: Date } {
  const [first, last] = registerDays.days('settimana');
  const midnight = startOfDay(first);
  const began = registerDays.preset === 'oggi' ? beginningOfWork() : midnight;
  return { from: new Date(Math.min(+began, +midnight)), to: endOfDay(last) };
}
