import { type Booking, roomState } from '../workflow/room-state';

/** How a room stands today, from its booking and whether it has been cleaned. */
export interface RoomStatus {
  label: string;
  tone: 'ok' | 'bad' | 'warn' | 'due' | 'info';
}

export function roomStatus(booking: Booking, cleaned: boolean, today: string): RoomStatus {
  switch (roomState(booking, today)) {
    case 'free':
      return cleaned
        ? { label: '🟢 LIBERA (Pronta ✅)', tone: 'ok' }
        : { label: '🟠 LIBERA (Da Pulire ❌)', tone: 'due' };
    case 'leaving':
      return cleaned
        ? { label: '🔴 IN PARTENZA (Pulita ✅)', tone: 'ok' }
        : { label: '🔴 IN PARTENZA (Da Pulire ❌)', tone: 'bad' };
    case 'staying':
      return cleaned
        ? { label: '🟡 IN FERMATA (Rassettata ✅)', tone: 'ok' }
        : { label: '🟡 IN FERMATA (Da Rassettare 🧹)', tone: 'warn' };
    case 'arriving':
      return { label: cleaned ? '🔵 ARRIVO OGGI (Pronta ✅)' : '🔵 ARRIVO OGGI', tone: 'info' };
    case 'booked':
      return cleaned
        ? { label: '🟢 PRENOTATA (Pronta ✅)', tone: 'ok' }
        : { label: '🟠 PRENOTATA (Da Pulire ❌)', tone: 'due' };
  }
}

/** Whether a record of the register tells that a room has been made ready. */
export const tellsOfCleaning = (phase: string | undefined) =>
  ['APERTURA', 'HK_', 'UNICA'].some((mark) => phase?.includes(mark));
