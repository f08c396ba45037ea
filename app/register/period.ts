import { element, field } from '../ground/page';
import { calendarDay, endOfDay, startOfDay } from '../shell/dates';

/** Periods that end today, by how many days before today they begin. */
const DAYS_BACK = { oggi: 0, settimana: 7, quindici: 15, mese: 30 };
export type Preset = keyof typeof DAYS_BACK;

/** The first and the last calendar day of a period. */
export function daysOf(preset: Preset, today = new Date()): [first: string, last: string] {
  const first = new Date(today);
  first.setDate(first.getDate() - DAYS_BACK[preset]);
  return [calendarDay(first), calendarDay(today)];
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

const day = (id: 'filter-date-start' | 'filter-date-end') => field(id);

/** The preset that the register's days come from, as long as nobody has typed others. */
export let chosenPreset: Preset | null = null;

/** Marks, among the periods that a place offers, the one that it shows. */
export function markPreset(place: string, preset: Preset | null) {
  for (const button of element(place)!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(button.dataset.preset === preset);
}

/** Lets the register show a period up to today, or the days that were typed. */
export function choosePreset(preset: Preset | null) {
  chosenPreset = preset;
  markPreset('local-reg-controls', preset);
  if (preset) [day('filter-date-start').value, day('filter-date-end').value] = daysOf(preset);
}

/** Whether a period up to today was shown, and today is over. */
export const isDayOver = () => chosenPreset !== null && day('filter-date-end').value !== calendarDay();

/**
 * The days that all views of the store's register show, from the first moment to the last. A preset goes on with the
 * calendar: on a tablet that is never switched off, this morning's readings are there too.
 */
export function registerPeriod(): { from: Date; to: Date } {
  if (chosenPreset) choosePreset(chosenPreset);
  const [first, last] = [day('filter-date-start'), day('filter-date-end')];
  const [weekAgo, today] = daysOf('settimana');
  first.value ||= weekAgo;
  last.value ||= today;
  return { from: startOfDay(first.value), to: endOfDay(last.value) };
}
