import { dayAfter, serverNow } from '../ground/clock';
import { element, field } from '../ground/page';
import { calendarDay } from '../shell/dates';
import type { Choice } from './choices';

/** What stands in the report centre: the kind of report, the store, and the first and the last day. */
export const chosenReport = () => ({
  choice: kindChoices().find(({ checked }) => checked)!.value as Choice,
  store: field<HTMLSelectElement>('print-sa-locale').value,
  first: field('sa-print-start').value,
  last: field('sa-print-end').value,
});

const kindChoices = () => [
  ...element('sa-print-panel')!.querySelectorAll<HTMLInputElement>('[name=sa-print-type]'),
];

export function chooseKind(choice: Choice) {
  for (const one of kindChoices()) one.checked = one.value === choice;
}

/** A period that ends today: it goes on with the calendar until somebody chooses other days. */
let goingOn: { preset: PrintPreset; year?: number | string; days: readonly [string, string] } | undefined;

export function chooseDays([first, last]: readonly [string, string]) {
  goingOn = undefined;
  [field('sa-print-start').value, field('sa-print-end').value] = [first, last];
}

/** Periods that end today, by how many days before today they begin. */
const DAYS_BACK = { oggi: 0, week: 7, mese: 30 };
export type PrintPreset = keyof typeof DAYS_BACK | 'anno_specifico';

/** The first and the last day of a period; of a year that is not over, the last is today. */
export function daysOf(preset: PrintPreset, year?: number | string, now = serverNow()) {
  const today = calendarDay(now);
  if (preset === 'anno_specifico')
    return year
      ? ([`${year}-01-01`, today.startsWith(String(year)) ? today : `${year}-12-31`] as const)
      : undefined;
  if (!(preset in DAYS_BACK)) return undefined;
  return [dayAfter(today, -DAYS_BACK[preset]), today] as const;
}

export function setSAPrintPreset(preset: PrintPreset, year?: number | string) {
  const days = daysOf(preset, year);
  if (!days) return;
  chooseDays(days);
  goingOn = { preset, year, days };
}

/** Whoever leaves the report centre open for a week prints the last month, and not the one before. */
export function keepPeriodTrue() {
  const { first, last } = chosenReport();
  if (!first) setSAPrintPreset('mese');
  else if (goingOn?.days.join() === [first, last].join()) setSAPrintPreset(goingOn.preset, goingOn.year);
}
