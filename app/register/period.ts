import { dayAfter, storeNow } from '../ground/clock';
import { element, field } from '../ground/page';
import { calendarDay, endOfDay, startOfDay } from '../shell/dates';

/** How many days before today each period begins. */
const DAYS_BACK = { oggi: 0, settimana: 7, quindici: 15, mese: 30 };
export type Preset = keyof typeof DAYS_BACK;

/** The first and the last calendar day of a period. */
export function daysOf(preset: Preset, now = storeNow()): [first: string, last: string] {
  const today = calendarDay(now);
  return [dayAfter(today, -DAYS_BACK[preset]), today];
}

/**
 * Returns a function that reads the two dates of a filter, by default the last 30 days. With `afresh`, that function
 * also replaces empty dates by the default.
 */
export function lastMonthFilter(...ids: [first: string, last: string]) {
  let usual = ['', ''];
  return (afresh = false) => {
    const now = daysOf('mese');
    for (const [index, id] of ids.entries())
      if (field(id).value === usual[index] || (afresh && !field(id).value)) field(id).value = now[index]!;
    usual = now;
    return ids.map((id) => field(id).value) as [first: string, last: string];
  };
}

/** Browsers report a date for each typed digit of the year, so the year 20 must not be valid. */
export const OLDEST_DAY = '2000-01-01';

/** Without a maximum, some browsers accept years of five digits. */
export const LAST_DAY = '9999-12-31';

/** Marks the button of the selected period. */
export function markPreset(place: string, preset: Preset | null) {
  for (const button of element(place)!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(button.dataset.preset === preset);
}

/**
 * The days of a filter: a preset, or typed dates. A preset moves on with the calendar, so that a tablet that is never
 * switched off shows today's records.
 */
export function periodFilter(place: string, ...ids: [first: string, last: string]) {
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
    /**
     * Returns the first and the last day of the chosen period. If a date field is empty, fills it from the preset
     * `usual`.
     */
    days(usual?: Preset) {
      if (preset) choose(preset);
      if (usual) for (const [end, day] of daysOf(usual).entries()) field(ids[end]!).value ||= day;
      return ids.map((id) => field(id).value) as [first: string, last: string];
    },
  };
}

/** The days that are chosen in the store's register. */
export const registerDays = periodFilter('local-reg-controls', 'filter-date-start', 'filter-date-end');

/** Whether a new day has begun since the register's preset period, such as the last 7 days, was filled in. */
export const hasNewDayBegun = () =>
  registerDays.preset !== null && field('filter-date-end').value !== calendarDay();

let startOfWorkingDay = () => startOfDay();

/** Sets the function that returns the start of the open store's working day. */
export const setWorkingDayStart = (began: typeof startOfWorkingDay) => {
  startOfWorkingDay = began;
};

/** The start and end of the chosen period. After midnight, "today" includes a working day that has not ended yet. */
export function registerPeriod(): { from: Date; to: Date } {
  const [first, last] = registerDays.days('settimana');
  const midnight = startOfDay(first);
  const began = registerDays.preset === 'oggi' ? startOfWorkingDay() : midnight;
  return { from: new Date(Math.min(+began, +midnight)), to: endOfDay(last) };
}
