import { html } from 'lit-html';
import { element, show, write } from '../../ground/page';
import { openStore, state } from '../../ground/state';
import { label } from '../../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { openAddOggettoModal } from '../lost-found/lost-item-form';
import { LOST_ITEMS, loadOggettiSmarriti, lostItems, resetLostItems } from '../lost-found/lost-items';
import { clearRoom, loadRoomsGrid, ROOM_VIEW } from './room-view';

const DIALOG = 'modal-reception';

type Tab = 'camere' | 'smarriti';

const VIEWS: Record<Tab, string> = { camere: ROOM_VIEW, smarriti: LOST_ITEMS };

const tab = (id: Tab, icon: string, name: ReturnType<typeof label>) => html`
  <button id="tab-reception-${id}" type="button" class="tab" @click=${() => switchRoomsTab(id)}>${icon} ${name}</button>
`;

/** The front desk's dialog for a room: its booking, and its lost items. */
export const reception: Sheet = {
  id: DIALOG,
  needsServer: true,
  heading: html`🛎️ ${label('reception_titolo_testo')} - <span id="reception-room"></span>`,
  close: closeRoomsManagement,
  content: html`
    <p class="muted small">${label('reception_sottotitolo')}</p>
    <nav class="tabs">
      ${tab('camere', '🛏️', label('rooms_tab_stato'))} ${tab('smarriti', '🧸', label('rooms_tab_smarriti'))}
    </nav>
    <div id=${ROOM_VIEW}></div>
    <div id=${LOST_ITEMS} class="stack hidden">${lostItems(openAddOggettoModal)}</div>
  `,
};

/** Opens the reception of a room. The room becomes the current store, but its home screen does not open. */
export function openRoomsManagement(room?: string) {
  if (room) state.CURRENT_LOCALE = room;
  const current = openStore();
  if (!current) return;
  write('reception-room', current);
  clearRoom();
  resetLostItems();
  openSheet(DIALOG);
  switchRoomsTab('camere');
}

export function closeRoomsManagement() {
  closeSheet(DIALOG);
  state.CURRENT_LOCALE = null;
}

export function switchRoomsTab(chosen: Tab) {
  const open = chosen === 'camere' ? chosen : 'smarriti';
  for (const [id, view] of Object.entries(VIEWS)) {
    element(`tab-reception-${id}`)!.classList.toggle('active', id === open);
    show(view, id === open);
  }
  if (open === 'camere') loadRoomsGrid();
  else loadOggettiSmarriti();
}
