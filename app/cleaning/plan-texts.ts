import { spoken, type TextKey, text } from '../shell/dictionary';
import { dayWanted } from './due';
import { type CleaningTask, FIRST, type Frequency } from './plan-record';

const WEEKDAYS: TextKey[] = ['js_dom', 'js_lun', 'js_mar', 'js_mer', 'js_gio', 'js_ven', 'js_sab'];

/** The name of a weekday, counted as the browser and the plan do: Sunday is 0. */
export const weekdayName = (day: number): string | undefined => {
  const key = WEEKDAYS[day];
  return key && text(key);
};

/** How often a task can be done, as the plan offers it. */
export const frequencies = (): [Frequency, string][] => [
  ['giornaliera', text('js_mcs_tutti_i_giorni')],
  ['settimanale', spoken('Settimanale (1 volta a sett.)', 'Weekly (once a week)')],
  ['quindicinale', spoken('Ogni 15 Giorni', 'Every 15 Days')],
  ['mensile', spoken('Mensile (1 volta al mese)', 'Monthly (once a month)')],
];

/** The days between which a weekly task chooses, Monday first. */
export const weekdays = () =>
  [1, 2, 3, 4, 5, 6, 0].map((day): [string, string] => [String(day), weekdayName(day)!]);

/** The days between which a monthly task chooses. */
export const daysOfMonth = (): [string, string][] => [
  ...Array.from({ length: 31 }, (_, day): [string, string] => [
    String(day + 1),
    `${text('js_giorno')} ${day + 1}`,
  ]),
  ['L', text('js_ultimo_giorno_mese')],
];

/** When a task is to be done, in a few words; nothing where the plan says something else. */
export function frequencyText(task: CleaningTask): string | null {
  const { frequenza, dettaglioGiorno } = task;
  switch (frequenza) {
    case 'giornaliera':
      return `📅 ${text('js_mcs_tutti_i_giorni')}`;
    case 'quindicinale':
      return `⏳ ${text('js_mcs_ogni_15_giorni')}`;
    case 'settimanale':
      return `🔄 ${text('js_mcs_ogni')} ${weekdayName(dayWanted(task)) ?? text('js_mcs_settimana')}`;
    case 'mensile': {
      const day =
        dettaglioGiorno === 'L'
          ? text('js_mcs_ultimo_giorno_badge')
          : `${text('js_giorno')} ${dettaglioGiorno ?? FIRST}`;
      return `📆 ${day} ${text('js_mcs_del_mese')}`;
    }
    default:
      return null;
  }
}
