import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { latestOnly } from '../../ground/latest';
import { operations } from '../../ground/operations';
import { element, field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../../shell/dialogs';
import { richText, spoken, type TextKey, text } from '../../shell/dictionary';
import { locked } from '../../shell/locked';
import { save } from '../../shell/saving';
import { trackEdits } from '../../shell/unsaved';
import { charges, chargesOfDeparted } from '../../workflow/minibar/minibar-account';
import { billOf, readRoom } from '../../workflow/minibar/minibar-record';
import {
  BillHasChanged,
  ChangedMeanwhile,
  cancelBooking,
  checkOut,
  type RoomBooking,
  readBooking,
  reportCleanedToday,
  saveBooking,
} from './booking-record';
import { roomCard } from './room-card';

export const ROOM_VIEW = 'reception-camere';

const put = (content: unknown) => render(content, element(ROOM_VIEW)!);

/** The room and the booking that the card shows. */
let shown: { room: string; booking: RoomBooking } | undefined;
const nextDraw = latestOnly();

/** Clears the card: the previous room must not stay on the screen while the next one is read. */
export function clearRoom() {
  shown = undefined;
  nextDraw();
  put(html`<p class="empty">${text('js_caricamento_planimetria')}</p>`);
}

/** Draws the current room's card, unless the user has started to fill it in meanwhile. */
export async function loadRoomsGrid(isEdited = trackEdits()) {
  const room = openStore();
  if (!room) return;
  const isLatest = nextDraw();
  if (shown?.room !== room) put(html`<p class="empty">⏳ ${text('js_caricamento_camera')}</p>`);
  let booking: RoomBooking | undefined;
  let isCleaned: boolean | undefined;
  const draw = () => {
    if (!booking || isCleaned === undefined || !isLatest() || isEdited(element(ROOM_VIEW)!)) return;
    shown = { room, booking };
    const card = roomCard(booking, isCleaned, {
      save: () => saveRoomBooking(room),
      checkIn: () => forceCheckIn(room),
      checkOut: () => forceCheckOut(room),
      cancel: () => clearRoomBooking(room),
    });
    // Draw new elements: they show the stored values, not what was typed in the old ones.
    put(keyed(card, card));
  };
  try {
    await Promise.all([
      readBooking(room).then((read) => {
        booking = read;
        draw();
      }),
      reportCleanedToday(room, (known) => {
        if (known === isCleaned) return;
        isCleaned = known;
        draw();
      }),
    ]);
  } catch (error) {
    console.warn(error);
    if (!isLatest()) return;
    shown = undefined;
    const what = spoken('Errore caricamento camera: ', 'The room could not be loaded: ');
    put(html`<p class="notice bad" role="alert">${what}${(error as Error).message}</p>`);
  }
}

/** Saves the guest and the dates of a booking. */
export const saveRoomBooking = (room: string) =>
  saveEntered(room, 'btn-room-save', false, 'js_date_salvate_ok');

/** Checks a guest in, with the name and the dates in the form: the front desk often corrects them. */
export const forceCheckIn = (room: string) => saveEntered(room, 'btn-room-next', true, 'js_check_in_ok', '🛎️');

async function saveEntered(room: string, button: string, arrives: boolean, done: TextKey, icon?: string) {
  if (shown?.room !== room) return;
  const booking = {
    guest: field('room-guest').value.trim(),
    checkIn: field('room-check-in').value,
    checkOut: field('room-check-out').value,
    isCheckedIn: arrives || shown.booking.isCheckedIn,
  };
  const hasBoth = Boolean(booking.checkIn && booking.checkOut);
  if (hasBoth && booking.checkIn >= booking.checkOut)
    return showCustomAlert(text('js_err_data_out_prima'), text('js_errore_date'));
  if (!hasBoth && (arrives || booking.checkIn || booking.checkOut))
    return showCustomAlert(text('js_ins_entrambe_date'), text('js_dati_mancanti'));
  await change(room, button, (seen) => saveBooking(room, seen, booking), done, icon);
}

/**
 * Checks a guest out. The user first sees the minibar bill, and those of earlier guests: check-out deletes them all.
 */
export async function forceCheckOut(room: string) {
  const record = await readRoom(room).catch((error) => void reportFailure(room, error, () => {}));
  if (!record) return;
  const bill = billOf(record);
  const owed = Object.keys(bill).length
    ? html`<b>${spoken('Conto Minibar:', 'Minibar bill:')}</b> ${charges(bill)}`
    : nothing;
  const question = html`
    ${richText('js_conf_check_out')}
    <div class="minibar-account">${owed} ${chargesOfDeparted(record)}</div>
  `;
  if (await showCustomConfirm(question, text('js_check_out_titolo'), '🧹'))
    await change(room, 'btn-room-next', (seen) => checkOut(room, seen, record), 'js_check_out_ok', '🧹');
}

export async function clearRoomBooking(room: string) {
  const question = text('js_conf_annulla_prenotazione');
  // Give both buttons a text: otherwise both would be called "Annulla".
  const deletes = spoken('Sì, cancella', 'Yes, cancel it');
  const keeps = spoken('Tieni', 'Keep it');
  if (await showCustomConfirm(question, text('js_annulla_pren_titolo'), '🗑️', deletes, keeps))
    await change(room, 'btn-room-cancel', (seen) => cancelBooking(room, seen), 'js_prenotazione_annullata');
}

/** Changes the booking on the card, and then refreshes the card and the list of rooms. */
async function change(
  room: string,
  button: string,
  write: (seen: RoomBooking) => Promise<void>,
  done: TextKey,
  icon?: string,
) {
  if (shown?.room !== room) return;
  const { booking } = shown;
  const card = element(ROOM_VIEW)!.firstElementChild as HTMLElement;
  const isEdited = trackEdits();
  const refresh = () => refreshRoom(room, card, isEdited);
  const failed = (error: Error) => reportFailure(room, error, refresh);
  if (!(await locked(card, () => save({ button, write: () => write(booking), failed })))) return;
  if (openStore() === room) await showCustomAlert(richText(done), 'Reception', icon);
  refresh();
}

/**
 * Reads the room again, and then refreshes the list of rooms. If the room is open, its card is locked meanwhile: a
 * user could type the next guest into the old booking.
 */
async function refreshRoom(room: string, card: HTMLElement, isEdited: ReturnType<typeof trackEdits>) {
  if (openStore() === room) await locked(card, () => loadRoomsGrid(isEdited));
  else await readBooking(room).catch(console.warn);
  operations.loadLocalesForSelection(true);
}

async function reportFailure(room: string, error: Error, refresh: () => void) {
  const about = (title: string) => (openStore() === room ? title : `${title} - ${room}`);
  if (error instanceof BillHasChanged)
    return showCustomAlert(
      spoken(
        html`Il conto Minibar è cambiato proprio ora. <b>Il Check-Out non è stato fatto</b>: ripetilo, e vedi il conto nuovo.`,
        html`The minibar bill has just changed. <b>The guest is not checked out</b>: check out again to see the new bill.`,
      ),
      about('Reception'),
      '🍹',
    );
  if (!(error instanceof ChangedMeanwhile))
    return showFailure(text('js_errore'), error, about(text('js_errore')), '❌');
  refresh();
  await showCustomAlert(
    error.isOwnDoing
      ? spoken(
          html`La tua modifica di prima era arrivata: ora la vedi. <b>Quella di adesso non è stata salvata</b>.`,
          html`Your earlier change had arrived after all: you now see it. <b>This last one has not been saved</b>.`,
        )
      : spoken(
          html`Un collega ha cambiato questa prenotazione nel frattempo. <b>Non è stato salvato nulla</b>: ora vedi quella nuova.`,
          html`A colleague has changed this booking meanwhile. <b>Nothing has been saved</b>: you now see the new one.`,
        ),
    about('Reception'),
  );
}
