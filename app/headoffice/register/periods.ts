import { element, field } from '../../ground/page';
import { calendarDay } from '../../shell/dates';

/** Periods that end today, by how their first day is found. */
const FIRST_DAYS = {
  oggi: (today: string) => today,
  mese: (today: string) => `${today.slice(0, 7)}-01`,
  anno: (today: string) => `${today.slice(0, 4)}-01-01`,
};
export type GroupPreset = keyof typeof FIRST_DAYS;

const daysOf = (preset: GroupPreset, today = calendarDay()) => [FIRST_DAYS[preset](today), today] as const;

export function choosePeriod(preset: GroupPreset) {
  [field('sa-reg-start').value, field('sa-reg-end').value] = daysOf(preset);
}

/** Marks each period whose days are the chosen ones: yesterday's "today" is none. */
export function markChosenPeriod() {
  const chosen = [field('sa-reg-start').value, field('sa-reg-end').value].join();
  for (const button of element('sa-reg-periods')!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(daysOf(button.dataset.preset as GroupPreset).join() === chosen);
}
