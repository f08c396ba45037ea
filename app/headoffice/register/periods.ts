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

const shownDays = () => [field('sa-reg-start').value, field('sa-reg-end').value].join();

/** A period that ends today, and the days that it had when it was last shown. */
let goingOn: { preset: GroupPreset; days: string } = { preset: 'oggi', days: ',' };

export function choosePeriod(preset: GroupPreset) {
  [field('sa-reg-start').value, field('sa-reg-end').value] = daysOf(preset);
  goingOn = { preset, days: shownDays() };
}

/** On a page that stays open, a chosen period goes on with the calendar. Other days stay as somebody has typed them. */
export function keepPeriodTrue() {
  if (shownDays() === goingOn.days) choosePeriod(goingOn.preset);
  for (const day of ['sa-reg-start', 'sa-reg-end']) field(day).value ||= calendarDay();
}

/** Marks each period whose days are the chosen ones. */
export function markChosenPeriod() {
  const chosen = shownDays();
  for (const button of element('sa-reg-periods')!.querySelectorAll<HTMLElement>('[data-preset]'))
    button.ariaPressed = String(daysOf(button.dataset.preset as GroupPreset).join() === chosen);
}
