import { state } from '../ground/state';
import { twoDigits } from '../shell/dates';
import { linguaAttuale, type TextKey, traduzioni } from '../shell/dictionary';

export const HOUR = 3_600_000;

/** Lun 05 Gen - 09:30, in the legal language. A label is thrown away long before the year matters. */
export function formatLabelDate(date: Date) {
  const day = legalNames('js_giorni_brevi')[date.getDay()];
  const month = legalNames('js_mesi_brevi')[date.getMonth()];
  return `${day} ${twoDigits(date.getDate())} ${month} - ${clockTime(date)}`;
}

const legalNames = (key: TextKey) =>
  (traduzioni[state.COMPANY_LEGAL_LANG][key] ?? traduzioni[linguaAttuale][key]) as string[];

/** L.050126-0930 */
export const batchCode = (date: Date) =>
  `L.${dayMonthYear(date).join('')}-${clockTime(date).replace(':', '')}`;

/** 05/01/26 */
export const shortDate = (date: Date) => dayMonthYear(date).join('/');

/** 05/01 - 09:30 */
export const shortDateAndTime = (date: Date) =>
  `${dayMonthYear(date).slice(0, 2).join('/')} - ${clockTime(date)}`;

const dayMonthYear = (date: Date) =>
  [date.getDate(), date.getMonth() + 1, date.getFullYear() % 100].map(twoDigits);

const clockTime = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
