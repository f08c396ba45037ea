import { isUnknown } from '../ground/stored';
import type { Equipment } from './equipment-record';

/** The outcome of a reading. Its words are stored, so they do not depend on the user's language. */
export interface Judgement {
  words: string;
  compliant: boolean;
  tone: 'ok' | 'near' | 'warn' | 'bad';
}

/** The values in the reading form. */
export interface Measured {
  value: number | null;
  chlorine?: number | null;
  ph?: number | null;
  /** The kind of thermal cycle, by its stored name. */
  cycle?: string;
}

/**
 * How many °C a fridge, freezer or ambient sensor may be outside its limits and still comply, for instance after a door
 * was open.
 */
const TOLERANCE = 3;
/** A fryer's oil is due for a change soon if it is at most this many percentage points below its limit. */
const OIL_WARNING = 3;

/** Judges a reading by the rule of its equipment; `null` while a number is missing. */
export function judge(equipment: Equipment, { value, chlorine, ph, cycle }: Measured): Judgement | null {
  if (value === null) return null;
  const isWhole = equipment.type !== 'spa' || (typeof chlorine === 'number' && typeof ph === 'number');
  if (!isWhole) return null;
  if (limitsOf(equipment).some(isUnknown)) return bad('⚠️ LIMITE ILLEGGIBILE - NON CONFORME');
  switch (equipment.type) {
    case 'olio':
      return judgeOil(value, equipment);
    case 'spa':
      return judgePool(value, chlorine!, ph!, equipment);
    case 'caldo':
      return judgeCycle(value, cycle ?? '');
    default:
      return judgeTemperature(value, equipment);
  }
}

/** The equipment's limits for a reading. Thermal cycles have limits of their own: see `cycleGoal`. */
function limitsOf({ type, min, max, minCloro, maxCloro, minPh, maxPh }: Equipment) {
  if (type === 'caldo') return [];
  if (type === 'olio') return [max];
  return type === 'spa' ? [min, max, minCloro, maxCloro, minPh, maxPh] : [min, max];
}

function judgeOil(share: number, equipment: Equipment): Judgement {
  if (!isWithin(share, null, equipment.max)) return bad(`⛔ SCARTO (${share}%) - SPEGNERE E CAMBIARE`);
  return isOilChangeDue(share, equipment)
    ? { words: '⚠️ ATTENZIONE (CAMBIO PREVISTO)', compliant: true, tone: 'warn' }
    : good('✅ OLIO CONFORME');
}

/** Whether a fryer's oil is close to its limit, but not above it. */
export const isOilChangeDue = (share: number, { max }: Equipment) =>
  max !== null && isWithin(share, max - OIL_WARNING, max);

function judgePool(temperature: number, chlorine: number, ph: number, equipment: Equipment): Judgement {
  const { min, max, minCloro, maxCloro, minPh, maxPh } = equipment;
  return isWithin(temperature, min, max) &&
    isWithin(chlorine, minCloro, maxCloro) &&
    isWithin(ph, minPh, maxPh)
    ? good('✅ VALORI CONFORMI')
    : bad('⚠️ VALORI FUORI RANGE');
}

/** The core temperature of each cycle: a maximum for cooling, a minimum for heating. */
const CYCLE_GOALS: [cycle: string, lowest: number | null, highest: number | null][] = [
  ['+3', null, 3],
  ['-18', null, -18],
  ['Cottura', 65, null],
  ['Pastorizzazione', 85, null],
  ['', 60, null],
];

/**
 * The temperature limits of a thermal cycle. For a cycle that is not in the list, the limit for keeping food hot
 * applies.
 */
export const cycleGoal = (cycle: string) => {
  const [, min, max] = CYCLE_GOALS.find(([name]) => cycle.includes(name))!;
  return { min, max };
};

function judgeCycle(core: number, cycle: string): Judgement {
  const { min, max } = cycleGoal(cycle);
  return isWithin(core, min, max) ? good('✅ CICLO CONFORME') : bad('⚠️ CICLO NON CONFORME');
}

function judgeTemperature(value: number, { min, max }: Equipment): Judgement {
  if (isWithin(value, min, max)) return good('✅ CONFORME');
  return isWithin(value, min === null ? null : min - TOLERANCE, max === null ? null : max + TOLERANCE)
    ? { words: '✅ IN TOLLERANZA', compliant: true, tone: 'near' }
    : bad('⚠️ FUORI RANGE');
}

/**
 * Whether a value is within the limits, or equal to one. `null` means no limit. Rounding errors are ignored, as in 1.1
 * + 3.
 */
const isWithin = (value: number, lowest: number | null, highest: number | null) =>
  (lowest === null || value >= lowest - 1e-9) && (highest === null || value <= highest + 1e-9);

/** Whether the stored outcome of a reading is an alarm. Sensors and older records use other words for an alarm. */
export const isAlarmOutcome = (outcome: string) => /NON|ERR|FUORI|SCARTO|ANOMALI/i.test(outcome);

const good = (words: string): Judgement => ({ words, compliant: true, tone: 'ok' });
const bad = (words: string): Judgement => ({ words, compliant: false, tone: 'bad' });
