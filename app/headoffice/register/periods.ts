import { element, field } from '../../ground/page';
import { calendarDay } from '../../shell/dates';

/** The first day of each period. All of them end today. */
const FIRST_DAYS = {
  oggi: (today: string) => today,
  mese: (today: string) => `${today.slice(0, 7)}-01`,
  anno: (today: string) => `${today.slice(0, 4)}-01-01`,
};
export type GroupPreset = keyof typeof FIRST_DAYS;

const daysOf = (preset: GroupPreset, today = calendarDay()) => [FIRST_DAYS[preset](today), today] as const;

const shownDays = () => [field('sa-reg-start').value, field('sa-reg-end').value].join();

/** The period that the user chose last, and its dates at that time. */
let lastChosen: { preset: GroupPreset; days: string } = { preset: 'oggi', days: ',' };

export function choosePeriod(preset: GroupPreset) {
  [field('sa-reg-start').value, field('sa-reg-end').value] = daysOf(preset);
  lastChosen = { preset, days: shownDays() };
}

/** If the page stays open overnight, the chosen period moves on to today. Typed dates stay. */
export function refreshPeriod() {
  if (shownDays() === lastChosen.days) choosePeriod(lastChosen.preset);
  for (const day of ['sa-reg-start', 'sa-reg-end']) field(day).value ||= calendarDay();
}

/** Marks the button of a period, such as "today", as pressed if the chosen dates are exactly that period. */
export function markChosenPeriod() {
  const chosen = shownDays();
  for (const button of element('sa-reg-periods')!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(daysOf(button.dataset.preset as GroupPreset).join() === chosen);
}
