import { companyClock, companyTime } from '../ground/clock';
import { state } from '../ground/state';
import { twoDigits } from '../shell/dates';
import { linguaAttuale, type TextKey, traduzioni } from '../shell/dictionary';

export const HOUR = 3_600_000;

/** "Lun 05 Gen - 09:30", in the legal language. Labels are thrown away before the year matters. */
export function formatLabelDate(date: Date) {
  const shown = companyClock(date);
  const day = legalNames('js_giorni_brevi')[shown.getUTCDay()];
  const month = legalNames('js_mesi_brevi')[shown.getUTCMonth()];
  return `${day} ${twoDigits(shown.getUTCDate())} ${month} - ${companyTime(date)}`;
}

const legalNames = (key: TextKey) =>
  (traduzioni[state.COMPANY_LEGAL_LANG][key] ?? traduzioni[linguaAttuale][key]) as string[];

/** L.050126-0930 */
export const batchCode = (date: Date) =>
  `L.${dayMonthYear(date).join('')}-${companyTime(date).replace(':', '')}`;

/** 05/01/26 */
export const shortDate = (date: Date) => dayMonthYear(date).join('/');

/** 05/01 - 09:30 */
export const shortDateAndTime = (date: Date) =>
  `${dayMonthYear(date).slice(0, 2).join('/')} - ${companyTime(date)}`;

function dayMonthYear(date: Date) {
  const shown = companyClock(date);
  return [shown.getUTCDate(), shown.getUTCMonth() + 1, shown.getUTCFullYear() % 100].map(twoDigits);
}
