import { companyClock, companyTime } from '../ground/clock';
import { state } from '../ground/state';
import { twoDigits } from '../shell/dates';
import { linguaAttuale, type TextKey, traduzioni } from '../shell/dictionary';

export const HOUR = 3_600_000;

/** Returns e.g. "Lun 05 Gen - 09:30", in the company's legal language. No year: labels are usually in use for days. */
export function formatLabelDate(date: Date) {
  const shown = companyClock(date);
  const day = legalNames('js_giorni_brevi')[shown.getUTCDay()];
  const month = legalNames('js_mesi_brevi')[shown.getUTCMonth()];
  return `${day} ${twoDigits(shown.getUTCDate())} ${month} - ${companyTime(date)}`;
}

const legalNames = (key: TextKey) =>
  (traduzioni[state.COMPANY_LEGAL_LANG][key] ?? traduzioni[linguaAttuale][key]) as string[];

/** Returns the batch code of a label: "L.050126-0930" for 5 January 2026, 09:30. */
export const batchCode = (date: Date) =>
  `L.${dayMonthYear(date).join('')}-${companyTime(date).replace(':', '')}`;

/** Returns e.g. "05/01/26", the day first. */
export const shortDate = (date: Date) => dayMonthYear(date).join('/');

/** Returns e.g. "05/01 - 09:30", the day first. */
export const shortDateAndTime = (date: Date) =>
  `${dayMonthYear(date).slice(0, 2).join('/')} - ${companyTime(date)}`;

function dayMonthYear(date: Date) {
  const shown = companyClock(date);
  return [shown.getUTCDate(), shown.getUTCMonth() + 1, shown.getUTCFullYear() % 100].map(twoDigits);
}
