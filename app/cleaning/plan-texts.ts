import { spoken, type TextKey, text } from '../shell/dictionary';
import { plannedDay } from './due';
import { byFrequency, type CleaningTask, DEFAULT_DAY, FREQUENCIES, type Frequency } from './plan-record';

const WEEKDAYS: TextKey[] = ['js_dom', 'js_lun', 'js_mar', 'js_mer', 'js_gio', 'js_ven', 'js_sab'];

/** The name of a weekday, counted as the browser and the plan do: Sunday is 0. */
export const weekdayName = (day: number): string | undefined => {
  const key = WEEKDAYS[day];
  return key && text(key);
};

const OFFERED: Record<Frequency, () => string> = {
  giornaliera: () => text('js_mcs_tutti_i_giorni'),
  settimanale: () => spoken('Settimanale (1 volta a sett.)', 'Weekly (once a week)'),
  quindicinale: () => spoken('Ogni 15 Giorni', 'Every 15 Days'),
  mensile: () => spoken('Mensile (1 volta al mese)', 'Monthly (once a month)'),
};

/** The frequencies that the form offers. */
export const frequencies = () =>
  FREQUENCIES.map((frequency): [Frequency, string] => [frequency, OFFERED[frequency]()]);

/** The days to choose from for a weekly task, Monday first. */
const weekdays = () => [1, 2, 3, 4, 5, 6, 0].map((day): [string, string] => [String(day), weekdayName(day)!]);

/** The days to choose from for a monthly task. */
const daysOfMonth = (): [string, string][] => [
  ...Array.from({ length: 31 }, (_, day): [string, string] => [
    String(day + 1),
    `${text('js_giorno')} ${day + 1}`,
  ]),
  ['L', text('js_ultimo_giorno_mese')],
];

const SHORT_TEXTS = {
  giornaliera: () => `📅 ${text('js_mcs_tutti_i_giorni')}`,
  quindicinale: () => `⏳ ${text('js_mcs_ogni_15_giorni')}`,
  settimanale: (task: CleaningTask) =>
    `🔄 ${text('js_mcs_ogni')} ${weekdayName(plannedDay(task)) ?? text('js_mcs_settimana')}`,
  mensile({ dettaglioGiorno }: CleaningTask) {
    const day =
      dettaglioGiorno === 'L'
        ? text('js_mcs_ultimo_giorno_badge')
        : `${text('js_giorno')} ${dettaglioGiorno ?? DEFAULT_DAY}`;
    return `📆 ${day} ${text('js_mcs_del_mese')}`;
  },
};

/** When a task is due, in a few words; nothing for an unknown frequency. */
export const frequencyText = (task: CleaningTask) => byFrequency(SHORT_TEXTS, task)?.(task);

/** The days that the user can choose for a frequency, if any. */
export const DAYS_OFFERED: Record<Frequency, { caption: TextKey; days(): [string, string][] } | null> = {
  giornaliera: null,
  settimanale: { caption: 'js_mcs_giorno_settimana', days: weekdays },
  quindicinale: null,
  mensile: { caption: 'js_mcs_giorno_mese', days: daysOfMonth },
};
