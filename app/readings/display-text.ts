import { typedNumber } from '../ground/numbers';
import { isUnknown } from '../ground/stored';
import type { Equipment } from './equipment-record';

const DATES = [/\d{4}[-/]\d{2}[-/]\d{2}/g, /\d{2}[-/]\d{2}[-/]\d{2,4}/g];

/** How far a plausible reading can be outside a machine's limits, in the unit of the limits. */
const MARGIN = 15;

/**
 * Finds the machine's reading in the text on a photo, which may also contain times and dates. If the value field is
 * locked, only a plausible value is returned: users cannot correct it without unlocking the field.
 */
export function pickValue(read: string, equipment: Equipment | undefined): number | null {
  const withoutDates = DATES.reduce((text, date) => text.replace(date, ' '), read);
  const candidates = (withoutDates.match(/-?\d+(?:[.,]\d+)?/g) ?? []).map((found) => typedNumber(found)!);
  const { above, below } = plausibleRange(equipment);
  const inReach = candidates.find((value) => value > above && value < below);
  if (!equipment?.locked) return inReach ?? candidates[0] ?? null;
  const isFreezer = equipment.min !== null && equipment.min < 0;
  const frozen = isFreezer ? candidates.find((value) => value < 0 && value > above) : undefined;
  return frozen ?? inReach ?? null;
}

function plausibleRange(equipment: Equipment | undefined) {
  if (!equipment) return { above: -65, below: 65 };
  const [min, max] = [equipment.min, equipment.max].map((limit) => (isUnknown(limit) ? null : limit));
  return { above: min == null ? -30 : min - MARGIN, below: max == null ? 100 : max + MARGIN };
}
