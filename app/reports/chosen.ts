import { dayAfter, serverNow } from '../ground/clock';
import { element, field } from '../ground/page';
import { calendarDay } from '../shell/dates';
import type { Choice } from './choices';

/** Returns what the user has chosen: the kind of report, the store, and the first and last day. */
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

/**
 * The preset period that the user chose last, with its dates at that time: those of "last 30 days" change every day.
 */
let movingPeriod:
  | { preset: PrintPreset; year?: number | string; days: readonly [string, string] }
  | undefined;

export function chooseDays([first, last]: readonly [string, string]) {
  movingPeriod = undefined;
  [field('sa-print-start').value, field('sa-print-end').value] = [first, last];
}

/** For each period that ends today, how many days before today it begins. */
const DAYS_BACK = { oggi: 0, week: 7, mese: 30 };
export type PrintPreset = keyof typeof DAYS_BACK | 'anno_specifico';

/** Returns the first and last day of a period. The current year ends today. */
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
  movingPeriod = { preset, year, days };
}

/** Sets the last 30 days if there are no dates yet. Otherwise, moves a preset period on to today. */
export function refreshPeriod() {
  const { first, last } = chosenReport();
  if (!first) setSAPrintPreset('mese');
  else if (movingPeriod?.days.join() === [first, last].join())
    setSAPrintPreset(movingPeriod.preset, movingPeriod.year);
}
