import { readManyOnServer } from '../../ground/bulk';
import { companyHour, serverNow, timeOnBothClocks } from '../../ground/clock';
import { type ListedStore, settleUndone, undonePhasesOn } from '../../headoffice/controlroom/missed';
import { spoken } from '../../shell/dictionary';
import { storeRecords } from '../../stores/store-record';
import { closedAt } from '../../workflow/day';
import { lastWorkedDay } from '../../workflow/last-worked-day';
import { phasesOf } from '../../workflow/phases';
import { withPhaseSwitched } from '../../workflow/schedule-changes';
import { readAllSchedules } from '../../workflow/schedule-record';
import { keepsCalendarDay } from '../../workflow/working-day';
import { daysOfMonth, type Named } from './months';

/*
 * If nobody has opened a store since the last evening of a month, its missed phases may not be recorded yet. So this
 * page records them before it prints the month.
 */

async function readFixedStores(): Promise<ListedStore[]> {
  const rows = await readManyOnServer({ from: storeRecords() });
  const schedules = await readAllSchedules(rows.map(({ id }) => id));
  return rows
    .map(({ id, data }, place) => ({ record: { ...data, id }, schedule: schedules[place]! }))
    .filter(({ record }) => !keepsCalendarDay(record.type));
}

/** This many hours after the start of a day, no store can sign that day's phases any more. */
const MAX_SIGNING_HOURS = 72;

/** Returns until when fixed stores can sign phases of a month's last day, in epoch ms; 0 if that is long over. */
export async function readLastClosing(month: Named): Promise<number> {
  const [, last] = daysOfMonth(month);
  if (serverNow() > companyHour(last, MAX_SIGNING_HOURS)) return 0;
  return Math.max(0, ...(await readFixedStores()).map(({ schedule }) => closedAt(last, schedule)));
}

const clocksDisagree = () =>
  new Error(
    spoken(
      "l'orologio di questo dispositivo e quello del server non vanno d'accordo. Correggi data e ora e riprova.",
      'the clocks of this device and of the server disagree. Correct the date and time and try again.',
    ),
  );

/**
 * Throws unless the month is over on both clocks, the device's and the server's. A month is archived only once, so it
 * must be complete.
 */
export function requireMonthOver(month: Named) {
  const [, last] = daysOfMonth(month);
  if (timeOnBothClocks() < companyHour(last, 24)) throw clocksDisagree();
}

/** Returns the store with all phases switched on, since a phase that is off now may have been missed before. */
const asIfSwitchedOn = ({ record, schedule }: ListedStore, now: Date): ListedStore => ({
  record,
  schedule: phasesOf('fisso')
    .filter((phase) => schedule[phase]?.active === false)
    .reduce((before, phase) => withPhaseSwitched(before, phase, true, now), schedule),
});

/** Records the phases that each restaurant missed on its last working day of a month. */
export async function recordLastMissed(month: Named): Promise<void> {
  requireMonthOver(month);
  const now = serverNow();
  const stores = (await readFixedStores()).map((store) => asIfSwitchedOn(store, now));
  const [first, last] = daysOfMonth(month);
  const undone = await Promise.all(
    stores.map(async (store) => {
      const onLast = undonePhasesOn(store, last, now);
      if (onLast.length) return onLast;
      const workplace = { type: store.record.type, schedule: store.schedule };
      const day = await lastWorkedDay(store.record.id, companyHour(last, 0), workplace);
      return day && day >= first ? undonePhasesOn(store, day, now) : [];
    }),
  );
  const { written, isUnsure } = await settleUndone(undone.flat());
  await written;
  if (isUnsure) throw clocksDisagree();
}
