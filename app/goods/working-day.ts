import { calendarDay } from '../shell/dates';

const SMALL_HOURS = 4 * 60 * 60_000;

/**
 * The day of whoever works now. What was left in a form is forgotten with it, and not at midnight, while a delivery is
 * being entered or the kitchen throws away what is left.
 */
export const workingDay = () => calendarDay(new Date(Date.now() - SMALL_HOURS));
