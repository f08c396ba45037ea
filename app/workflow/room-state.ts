import { isToCome } from '../ground/clock';

/** How a room is booked on a day. */
export type RoomState = 'free' | 'booked' | 'arriving' | 'staying' | 'leaving';

export interface Booking {
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
}

/** Dates are local days, YYYY-MM-DD, and compare as text. */
export function roomState({ checkIn, checkOut, isCheckedIn }: Booking, today: string): RoomState {
  if (!checkIn || !checkOut) return 'free';
  if (isCheckedIn) return today >= checkOut ? 'leaving' : 'staying';
  return today >= checkIn ? 'arriving' : 'booked';
}

/** Whether the record of a phase tells that a room has been made ready. */
const tellsOfCleaning = (phase: string | undefined) =>
  ['APERTURA', 'HK_', 'UNICA'].some((mark) => phase?.includes(mark));

/**
 * Whether a room is ready by the record of a phase. One that was missed says the opposite. While a guest stays nobody changes
 * the beds: once he has left, the tidying of that morning tells nothing.
 */
export function makesReady(
  phase: { fase?: string; is_lost?: boolean; timestamp: number },
  { partito_il = 0 }: { partito_il?: number },
) {
  const { fase, is_lost, timestamp } = phase;
  const isOfGuestBefore = fase === 'HK_FERMATA' && timestamp < partito_il && !isToCome(partito_il);
  return !is_lost && tellsOfCleaning(fase) && !isToCome(timestamp) && !isOfGuestBefore;
}
