import { spoken } from '../shell/dictionary';
import { type Booking, roomState } from '../workflow/room-state';

/** The state of a room today, from its booking and its cleaning. */
interface RoomStatus {
  label: string;
  tone: 'ok' | 'bad' | 'warn' | 'due' | 'info';
}

export function roomStatus(booking: Booking, cleaned: boolean, today: string): RoomStatus {
  switch (roomState(booking, today)) {
    case 'free':
      return cleaned
        ? { label: spoken('🟢 LIBERA (Pronta ✅)', '🟢 VACANT (Ready ✅)'), tone: 'ok' }
        : { label: spoken('🟠 LIBERA (Da Pulire ❌)', '🟠 VACANT (To Clean ❌)'), tone: 'due' };
    case 'leaving':
      return cleaned
        ? { label: spoken('🔴 IN PARTENZA (Pulita ✅)', '🔴 DEPARTING (Cleaned ✅)'), tone: 'ok' }
        : { label: spoken('🔴 IN PARTENZA (Da Pulire ❌)', '🔴 DEPARTING (To Clean ❌)'), tone: 'bad' };
    case 'staying':
      return cleaned
        ? { label: spoken('🟡 IN FERMATA (Rassettata ✅)', '🟡 STAYING (Tidied ✅)'), tone: 'ok' }
        : { label: spoken('🟡 IN FERMATA (Da Rassettare 🧹)', '🟡 STAYING (To Tidy 🧹)'), tone: 'warn' };
    case 'arriving':
      return {
        label: cleaned
          ? spoken('🔵 ARRIVO OGGI (Pronta ✅)', '🔵 ARRIVING TODAY (Ready ✅)')
          : spoken('🔵 ARRIVO OGGI', '🔵 ARRIVING TODAY'),
        tone: 'info',
      };
    case 'booked':
      return cleaned
        ? { label: spoken('🟢 PRENOTATA (Pronta ✅)', '🟢 BOOKED (Ready ✅)'), tone: 'ok' }
        : { label: spoken('🟠 PRENOTATA (Da Pulire ❌)', '🟠 BOOKED (To Clean ❌)'), tone: 'due' };
  }
}
