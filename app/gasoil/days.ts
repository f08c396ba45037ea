import { endOfDay, startOfDay } from '../shell/dates';

/** Whether a moment lies between two days, both included. An empty day means no limit. */
export const isBetween = (moment: number, from: string, to: string) =>
  (!from || moment >= +startOfDay(from)) && (!to || moment <= +endOfDay(to));
