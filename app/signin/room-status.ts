/** How a room stands today, from its booking and whether it has been cleaned. */
export interface RoomStatus {
  label: string;
  tone: 'ok' | 'bad' | 'warn' | 'due' | 'info';
}

interface Booking {
  checkIn?: string;
  checkOut?: string;
  isCheckedIn?: boolean;
}

/** Dates are local days, YYYY-MM-DD, and compare as text. */
export function roomStatus(
  { checkIn, checkOut, isCheckedIn }: Booking,
  cleaned: boolean,
  today: string,
): RoomStatus {
  if (!checkIn || !checkOut)
    return cleaned
      ? { label: '🟢 LIBERA (Pronta ✅)', tone: 'ok' }
      : { label: '🟠 LIBERA (Da Pulire ❌)', tone: 'due' };
  if (isCheckedIn && today >= checkOut)
    return cleaned
      ? { label: '🔴 IN PARTENZA (Pulita ✅)', tone: 'ok' }
      : { label: '🔴 IN PARTENZA (Da Pulire ❌)', tone: 'bad' };
  if (isCheckedIn)
    return cleaned
      ? { label: '🟡 IN FERMATA (Rassettata ✅)', tone: 'ok' }
      : { label: '🟡 IN FERMATA (Da Rassettare 🧹)', tone: 'warn' };
  if (today >= checkIn)
    return { label: cleaned ? '🔵 ARRIVO OGGI (Pronta ✅)' : '🔵 ARRIVO OGGI', tone: 'info' };
  return cleaned
    ? { label: '🟢 PRENOTATA (Pronta ✅)', tone: 'ok' }
    : { label: '🟠 PRENOTATA (Da Pulire ❌)', tone: 'due' };
}

/** Whether a record of the register tells that a room has been made ready. */
export const tellsOfCleaning = (phase: string | undefined) =>
  ['APERTURA', 'HK_', 'UNICA'].some((mark) => phase?.includes(mark));
