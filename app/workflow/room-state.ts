import { companyDay, companyHour, isInFuture } from '../ground/clock';
import { END_OF_NIGHT } from './phases';

/** The booking state of a hotel room on a day. */
export type RoomState = 'free' | 'booked' | 'arriving' | 'staying' | 'leaving';

export interface Booking {
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
}

/** Dates are days in the company's time zone, YYYY-MM-DD, and compare as text. */
export function roomState({ checkIn, checkOut, isCheckedIn }: Booking, today: string): RoomState {
  if (!checkIn || !checkOut) return 'free';
  if (isCheckedIn) return today >= checkOut ? 'leaving' : 'staying';
  return today >= checkIn ? 'arriving' : 'booked';
}

const isCleaningPhase = (phase: string | undefined) =>
  ['APERTURA', 'HK_', 'UNICA'].some((mark) => phase?.includes(mark));

/**
 * Whether the record of a phase means that a hotel room is ready. Once a guest has left, cleanings from earlier days do
 * not count. Neither does a short cleaning before the next guest's arrival: it leaves the used bed linen.
 */
export function makesReady(
  phase: { fase?: string; is_lost?: boolean; timestamp: number },
  { arrivato_il = 0, partito_il = 0, isCheckedIn }: Booking & { arrivato_il?: number; partito_il?: number },
) {
  const { fase, is_lost, timestamp } = phase;
  const hasLeft = partito_il > 0 && !isInFuture(partito_il);
  const lastNight = Math.min(partito_il, +companyHour(companyDay(partito_il), END_OF_NIGHT));
  const isOfGuestBefore =
    fase === 'HK_FERMATA'
      ? !isCheckedIn || timestamp < Math.max(arrivato_il, partito_il)
      : timestamp < lastNight || (timestamp < arrivato_il && arrivato_il <= partito_il);
  return !is_lost && isCleaningPhase(fase) && !isInFuture(timestamp) && !(hasLeft && isOfGuestBefore);
}
