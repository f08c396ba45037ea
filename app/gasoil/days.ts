import { endOfDay, startOfDay } from '../shell/dates';

/** Whether a moment lies between two calendar days, both included; an empty day sets no bound. */
export const isBetween = (moment: number, from: string, to: string) =>
  (!from || moment >= +startOfDay(from)) && (!to || moment <= +endOfDay(to));
