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
export const tellsOfCleaning = (phase: string | undefined) =>
  ['APERTURA', 'HK_', 'UNICA'].some((mark) => phase?.includes(mark));
