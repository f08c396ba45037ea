import { readEach } from '../ground/all-stores';
import { perStore } from '../ground/state';
import { asBoolean } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

/** The phases of a working day, by their stored names. */
export type PhaseKey =
  | 'APERTURA'
  | 'TURNO'
  | 'CHIUSURA'
  | 'HK_FERMATA'
  | 'HK_PARTENZA'
  | 'INIZIO_CORSA'
  | 'SOSTA'
  | 'DESTINAZIONE'
  | 'FINE_CORSA';

/** When a phase is due, in whole hours of the company's time zone, and whether the store uses it. */
export interface PhaseEntry {
  start?: number;
  end?: number;
  /** Only `false` switches the phase off. */
  active?: boolean;
  /**
   * When the phase was last switched on again, in epoch milliseconds. New hours may set this, too: see `withNewHours`.
   */
  attivo_dal?: number;
  /** The previous period in which the phase was switched on: its start and end, in epoch milliseconds. */
  attivo_prima?: { dal: number; al: number };
}

/** The phases of a store's day. */
export type Schedule = { [phase in PhaseKey]?: PhaseEntry } & {
  /** The store has only one phase a day, recorded as `APERTURA`. */
  daily_mode?: boolean;
  /** `false` if the store's only phase has fixed hours. Otherwise, it can be done all day. */
  daily_h24?: boolean;
  daily_start?: number;
  daily_end?: number;
};

/** The default schedule, for stores that have not set their own. */
export const DEFAULT_SCHEDULE = {
  daily_mode: false,
  APERTURA: { start: 7, end: 11, active: true },
  TURNO: { start: 14, end: 16, active: false },
  CHIUSURA: { start: 18, end: 23, active: true },
} satisfies Schedule;

/** The open store's schedule. It is empty until it has loaded, so that no other store's hours are used. */
export const CONFIG_FASI = perStore<Schedule>(() => ({}));

export const isRead = (schedule: Schedule) => Object.keys(schedule).length > 0;

export const scheduleOf = (store: string) => storeConfig<Schedule>(store, 'turni');

/** Reads the schedules of many stores, for users who see the whole company. */
export const readAllSchedules = async (stores: string[]): Promise<Schedule[]> =>
  (await readEach(stores.map(scheduleOf))).map(scheduleFrom);

/** Drops invalid values of a stored schedule. If nothing is left, returns the default one. */
export function scheduleFrom(stored: Schedule | undefined): Schedule {
  const schedule = Object.fromEntries(
    Object.entries(stored ?? {})
      .map(([name, value]) => [name, name.startsWith('daily_') ? hourOrFlag(value) : entry(value)])
      .filter(([, value]) => value !== undefined),
  ) as Schedule;
  return isRead(schedule) ? schedule : structuredClone(DEFAULT_SCHEDULE);
}

const entry = (stored: unknown): PhaseEntry | undefined => {
  if (typeof stored !== 'object' || stored === null) return undefined;
  const { start, end, active, attivo_dal, attivo_prima } = stored as Record<string, unknown>;
  return {
    ...(hour(start) !== undefined && { start: hour(start) }),
    ...(hour(end) !== undefined && { end: hour(end) }),
    ...(asBoolean(active) !== undefined && { active: asBoolean(active) }),
    ...(typeof attivo_dal === 'number' && { attivo_dal }),
    ...(isPeriod(attivo_prima) && { attivo_prima }),
  };
};

const isPeriod = (stored: unknown): stored is { dal: number; al: number } => {
  const { dal, al } = (stored ?? {}) as Record<string, unknown>;
  return typeof dal === 'number' && typeof al === 'number';
};

const hourOrFlag = (stored: unknown) => hour(stored) ?? asBoolean(stored);

const hour = (stored: unknown) => {
  const number = typeof stored === 'string' ? Number.parseInt(stored, 10) : stored;
  return typeof number === 'number' && Number.isFinite(number) ? Math.trunc(number) : undefined;
};

/** Changes a store's schedule in a transaction, and returns the result. Fields that `change` leaves out stay. */
export const changeSchedule = (store: string, change: (schedule: Schedule) => Schedule) =>
  changeOnServer(async (transaction) => {
    const record = scheduleOf(store);
    const stored = await transaction.get(record);
    const changed = change(scheduleFrom(stored.data()));
    transaction.set(record, changed, { merge: true });
    return changed;
  });
