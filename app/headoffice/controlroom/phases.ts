import type { StoreType } from '../../ground/state';
import { spoken, text } from '../../shell/dictionary';
import { phaseName } from '../../workflow/phase-texts';
import {
  dailyHours,
  type Hours,
  hoursIn,
  hoursOf,
  isFixedPhase,
  phaseOfRecord,
  phasesOf,
  stateOn,
  wasInUse,
} from '../../workflow/phases';
import type { PhaseKey, Schedule } from '../../workflow/schedule-record';
import { workingDay } from '../../workflow/working-day';
import type { GroupRecord } from '../register/group-record';
import { phaseOf, saysAnyOf } from '../register/row-facts';

/** A store's phases, according to the records of a day. */
export interface Activity {
  /** The store's latest record of a phase or an audit. A missed phase only counts if there is no other record. */
  last?: GroupRecord;
  recorded: Set<string>;
  lost: Set<string>;
  /** Missed phases for which a reason has been recorded. */
  justified: Set<string>;
}

export const noActivity = (): Activity => ({ recorded: new Set(), lost: new Set(), justified: new Set() });

/** Returns the phases by store. Stores with the newest records come first. */
export function activitiesOf(newestFirst: GroupRecord[]): Map<string, Activity> {
  const activities = new Map<string, Activity>();
  for (const record of newestFirst) {
    if (!record.locale || !/^(checklist|audit)$/i.test(record.type)) continue;
    const activity = activities.get(record.locale) ?? noActivity();
    activities.set(record.locale, activity);
    const phase = phaseOfRecord(record.fase);
    if (phase) activity.recorded.add(phase);
    if (record.is_lost) activity.lost.add(phase);
    if (record.is_lost && record.giustificata) activity.justified.add(phase);
    if (!activity.last || (activity.last.is_lost && !record.is_lost)) activity.last = record;
  }
  return activities;
}

/** A phase that is over and has no record. */
export interface OpenPhase {
  phase: PhaseKey;
  hours: Hours;
  state: 'late' | 'lost';
}

const ROOM_PHASES: PhaseKey[] = ['HK_FERMATA', 'HK_PARTENZA', 'APERTURA'];

/** The phases that the control room checks. Vehicles have none, since their phases have no fixed hours. */
function checkedPhases(type: StoreType | undefined, isDaily: boolean): PhaseKey[] {
  if (type === 'mobile') return [];
  if (isDaily) return ['APERTURA'];
  return type === 'rooms' ? ROOM_PHASES : phasesOf('fisso');
}

/** Returns a store's phases that are late or missed at `now`. Phases without a set end are left out. */
export function openPhases(
  type: StoreType | undefined,
  schedule: Schedule,
  recorded: Set<string>,
  now: Date,
  day = workingDay(now, { type, schedule }),
): OpenPhase[] {
  const isDaily = schedule.daily_mode === true;
  return checkedPhases(type, isDaily).flatMap((phase) => {
    const entry = schedule[phase];
    const hours = isDaily
      ? dailyHours(schedule)
      : entry?.end === undefined
        ? null
        : ownHours(type, schedule, phase);
    if (!hours || entry?.active === false || recorded.has(phase)) return [];
    if (!wasInUse(entry, day, hours)) return [];
    const state = stateOn(day, hours, now);
    return state === 'late' || state === 'lost' ? [{ phase, hours, state }] : [];
  });
}

const ownHours = (type: StoreType | undefined, schedule: Schedule, phase: PhaseKey) =>
  type !== 'rooms' && isFixedPhase(phase) ? hoursIn(schedule, phase) : hoursOf(schedule[phase]);

export interface Status {
  message: string;
  icon: string;
  tone: 'ok' | 'warn' | 'bad';
}

/** Returns a store's status and its late phases. A missed phase hides the late phases after it. */
export function judge(type: StoreType | undefined, schedule: Schedule, lost: Set<string>, late: Set<string>) {
  const phases = checkedPhases(type, schedule.daily_mode === true);
  const firstLost = phases.findIndex((phase) => lost.has(phase));
  const delays = phases.filter(
    (phase, place) => late.has(phase) && !lost.has(phase) && (firstLost < 0 || place < firstLost),
  );
  const lastLost = phases.findLast((phase) => lost.has(phase));
  return { delays, status: statusOf(lastLost, lost.size, delays.at(-1), schedule) };
}

function statusOf(
  lost: PhaseKey | undefined,
  howMany: number,
  late: PhaseKey | undefined,
  schedule: Schedule,
): Status | undefined {
  const called = (phase: PhaseKey) => (phase.startsWith('HK_') ? 'HOUSEKEEPING' : phaseName(phase, schedule));
  if (howMany > 1)
    return {
      message: `${spoken('MULTIPLE FASI PERSE', 'SEVERAL PHASES MISSED')} (${howMany})`,
      icon: '❌',
      tone: 'bad',
    };
  if (lost) {
    const name = called(lost).replace(/^FASE /, '');
    return { message: spoken(`FASE ${name} PERSA`, `${name} MISSED`), icon: '❌', tone: 'bad' };
  }
  if (late)
    return {
      message: spoken(`ATTESA ${called(late)} (RITARDO)`, `WAITING FOR ${called(late)} (LATE)`),
      icon: '⏳',
      tone: 'warn',
    };
}

/** Returns a store's status from its latest record. Only for stores without late or missed phases. */
export function statusOfRecord(record: GroupRecord): Status {
  const isLate = record.is_late === true || saysAnyOf(record, 'RITARDO', 'ANOMALIE');
  const message = [
    record.fase ? `${text('js_fase')} ${phaseOf(record)}` : text('js_attivita_lbl'),
    ...(record.esito === 'COMPLETED' ? [text('js_completata')] : []),
    ...(/^audit$/i.test(record.type) ? ['(AUDIT)'] : []),
    ...(isLate ? [spoken('(RITARDO / ANOMALIA)', '(LATE / ANOMALY)')] : []),
  ].join(' ');
  return { message, icon: isLate ? '⚠️' : '✅', tone: isLate ? 'warn' : 'ok' };
}
