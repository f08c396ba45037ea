import { calendarDay, twoDigits } from '../../shell/dates';

/** A month whose register the head office has to keep on paper. */
export interface Month {
  /** `2026_05` is May. */
  key: string;
  year: number;
  /** 0 is January. */
  month: number;
}

/** The months that are in the archive, by their keys. */
export type ArchivedMonths = Record<string, unknown>;

const FIRST_YEAR = 2026;

const NAMES = [
  'Gennaio',
  'Febbraio',
  'Marzo',
  'Aprile',
  'Maggio',
  'Giugno',
  'Luglio',
  'Agosto',
  'Settembre',
  'Ottobre',
  'Novembre',
  'Dicembre',
];

const monthOf = (date: Date): Month => ({
  key: `${date.getFullYear()}_${twoDigits(date.getMonth() + 1)}`,
  year: date.getFullYear(),
  month: date.getMonth(),
});

/** Maggio 2026 */
export const monthName = ({ year, month }: Pick<Month, 'year' | 'month'>) => `${NAMES[month]} ${year}`;

export const monthBefore = (now: Date) => monthOf(new Date(now.getFullYear(), now.getMonth() - 1));

/**
 * The months that are over and still to be archived, the oldest first. None is due that had ended when the company began,
 * in epoch milliseconds.
 */
export function monthsDue(archived: ArchivedMonths, began: number, now: Date): Month[] {
  const due: Month[] = [];
  const end = new Date(now.getFullYear(), now.getMonth());
  for (const month = new Date(FIRST_YEAR, 0); month < end; month.setMonth(month.getMonth() + 1))
    if (archived[monthOf(month).key] !== true && wasAtWork(monthOf(month), began)) due.push(monthOf(month));
  return due;
}

/** Whether the company had begun before this month ended. */
export const wasAtWork = ({ year, month }: Pick<Month, 'year' | 'month'>, began: number) =>
  began < new Date(year, month + 1).getTime();

export const daysOfMonth = ({ year, month }: Pick<Month, 'year' | 'month'>) =>
  [calendarDay(new Date(year, month)), calendarDay(new Date(year, month + 1, 0))] as const;
