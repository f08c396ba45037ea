import type { Subsystem } from '../frame/subsystem';
import './hotel.css';
import {
  closeAddOggettoModal,
  lostItemForm,
  openAddOggettoModal,
  saveOggettoSmarrito,
} from './lost-found/lost-item-form';
import { loadOggettiSmarriti, restituisciOggetto } from './lost-found/lost-items';
import { visualizzaFotoSmarrito } from './lost-found/photo-viewer';
import { closeRoomsManagement, openRoomsManagement, reception, switchRoomsTab } from './rooms/reception';
import {
  clearRoomBooking,
  forceCheckIn,
  forceCheckOut,
  loadRoomsGrid,
  saveRoomBooking,
} from './rooms/room-view';

/** Rooms, laundry, lost property and the legionella register. */
export const hotel = {
  screens: [
    { mode: 'laundry', heading: ['tab_lavanderia', '🧺 Lavanderia'] },
    { mode: 'legionella', heading: ['tab_legionella', '💧 Legionella'] },
  ],
  // What is opened from a sheet lies above it.
  sheets: [reception, lostItemForm],
  operations: { openRoomsManagement, openAddOggettoModal },
  outside: {
    closeRoomsManagement,
    switchRoomsTab,
    loadRoomsGrid,
    saveRoomBooking,
    forceCheckIn,
    forceCheckOut,
    clearRoomBooking,
    closeAddOggettoModal,
    saveOggettoSmarrito,
    loadOggettiSmarriti,
    visualizzaFotoSmarrito,
    restituisciOggetto,
  },
} satisfies Subsystem;
