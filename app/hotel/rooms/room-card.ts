import { html, nothing } from 'lit-html';
import { isDay } from '../../ground/stored';
import { LAST_DAY } from '../../register/period';
import { calendarDay } from '../../shell/dates';
import { type TextKey, text } from '../../shell/dictionary';
import type { Tone } from '../../workflow/home';
import { type RoomState, roomState } from '../../workflow/room-state';
import type { RoomBooking } from './booking-record';

type Status = [words: TextKey, tone: Tone];

/** Text and colour of each booking state. The second pair, if any, is for a room that has been cleaned. */
const STATUS: Record<RoomState, [status: Status, cleaned?: Status]> = {
  leaving: [['js_in_partenza', 'bad']],
  staying: [['js_occupata', 'warn']],
  arriving: [['js_in_arrivo_oggi', 'info']],
  booked: [
    ['js_prenotata_sporca', 'late'],
    ['js_prenotata_pronta', 'ok'],
  ],
  free: [
    ['js_libera_sporca', 'late'],
    ['js_libera_pronta', 'ok'],
  ],
};

function statusOf(booking: RoomBooking, isCleaned: boolean, today: string): Status {
  const [status, cleaned] = STATUS[roomState(booking, today)];
  return (isCleaned && cleaned) || status;
}

interface Actions {
  save: () => void;
  checkIn: () => void;
  checkOut: () => void;
  cancel: () => void;
}

/** Shows an invalid stored date as text, since the date field stays empty. */
const invalidDay = (day: string) => (day && !isDay(day) ? html`<small>⚠️ ${day}</small>` : nothing);

/** The reception's card of a room: its state, its booking, and the next step. */
export function roomCard(booking: RoomBooking, isCleaned: boolean, actions: Actions) {
  const { guest, checkIn, checkOut, isCheckedIn } = booking;
  const [words, tone] = statusOf(booking, isCleaned, calendarDay());
  const isBooked = checkIn !== '' && checkOut !== '';
  return html`
    <div class="stack">
      <h3 class="room-now" data-tone=${tone}>${text(words)}</h3>
      ${isBooked ? nextStep(isCheckedIn, actions) : nothing}
      <form class="stack" novalidate @submit=${actions.save}>
        <label class="field">
          <span>${text('js_ospite_ph')}</span>
          <input id="room-guest" type="text" autocomplete="off" value=${guest} placeholder=${text('js_ospite_es')} />
        </label>
        <div class="pair">
          <label class="field">
            <span>${text('js_data_in')}</span>
            <input id="room-check-in" type="date" data-ahead="stay" max=${LAST_DAY} value=${checkIn} />
            ${invalidDay(checkIn)}
          </label>
          <label class="field">
            <span>${text('js_data_out')}</span>
            <input id="room-check-out" type="date" data-ahead="stay" max=${LAST_DAY} value=${checkOut} />
            ${invalidDay(checkOut)}
          </label>
        </div>
        <button id="btn-room-save" type="submit" class="btn ${isBooked ? 'btn-quiet' : ''}">
          ${text('js_salva_date')}
        </button>
      </form>
      ${
        checkIn || guest
          ? html`<button id="btn-room-cancel" type="button" class="btn btn-quiet room-cancel" @click=${actions.cancel}>
              ${text('js_annulla_prenotazione_btn')}
            </button>`
          : nothing
      }
    </div>
  `;
}

const nextStep = (isCheckedIn: boolean, { checkIn, checkOut }: Actions) => html`
  <button
    id="btn-room-next"
    type="button"
    class="btn room-next ${isCheckedIn ? 'btn-danger' : ''}"
    @click=${isCheckedIn ? checkOut : checkIn}
  >${text(isCheckedIn ? 'js_esegui_check_out' : 'js_esegui_check_in')}</button>
`;
