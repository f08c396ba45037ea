import { html, nothing, render } from 'lit-html';
import {
  goToForm,
  hasUnsavedInput,
  listThenForm,
  markFormFilled,
  staysInForm,
} from '../../frame/list-then-form';
import { markTab } from '../../frame/tab-marks';
import { latestOnly } from '../../ground/latest';
import { typedCount } from '../../ground/numbers';
import { element, emptyFields, field, isDisplayed, show, write } from '../../ground/page';
import { may } from '../../ground/rights';
import { openStore } from '../../ground/state';
import { changesOf } from '../../ground/stored';
import { tableKey } from '../../ordering/order';
import { LAST_DAY } from '../../register/period';
import { dateText } from '../../shell/dates';
import { showCustomAlert, showCustomConfirm, showPassingAlert } from '../../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { isMistypedCount } from '../../shell/mistyped';
import { save, saveForm } from '../../shell/saving';
import { openSheet, type Sheet } from '../../shell/sheets';
import { focusNextOnEnter } from '../../shell/typing';
import { automaticDayOf, dayOfTime } from '../expected-day';
import {
  addReservation,
  areReservationsRead,
  changeReservation,
  deleteReservation,
  type EnteredReservation,
  getOggiLocaleIso,
  type ListedReservation,
  newReservationId,
  PRENOTAZIONI_MAP,
  readEarlierReservations,
  reservationsOfToday,
} from './reservation-record';
import { byHour, type HourGroup, peopleOf, type ReservationFilter } from './reservations';
import { areRoomsRead, CONFIG_SALE } from './rooms-record';
import './reservation-book.css';

const BOOK = 'modal-libro-prenotazioni';

/** The list of reservations by hour, and a form to add or change one. */
export const reservationBook: Sheet = {
  id: BOOK,
  needsServer: false,
  heading: html`📖 ${spokenLabel('Libro Prenotazioni', 'Reservations')} <span id="reservation-count" class="chip info"></span>`,
  content: listThenForm({
    list: html`
      <nav class="tabs">
        <button id="reservations-oggi" type="button" class="tab" @click=${() => filtraPrenotazioni('oggi')}>
          📅 ${spokenLabel('Oggi', 'Today')}
        </button>
        <button id="reservations-tutte" type="button" class="tab" @click=${() => filtraPrenotazioni('tutte')}>
          🗓️ ${spokenLabel('Tutte le Date', 'All days')}
        </button>
      </nav>
      <div id="reservation-list" class="stack"></div>
    `,
    add: spokenLabel('Aggiungi Prenotazione', 'Add a reservation'),
    change: { isOn: () => ID_PRENOTAZIONE_IN_MODIFICA, end: startNewReservation },
    form: html`
      <form id="reservation-form" class="stack" novalidate @keydown=${focusNextOnEnter} @submit=${salvaNuovaPrenotazione}>
        <h3 id="reservation-entered"></h3>
        <label class="field">
          <span>${spokenLabel('Nome Prenotazione *', 'Name *')}</span>
          <input
            id="reservation-name"
            type="text"
            autocomplete="off"
            placeholder="Es. Famiglia Bianchi"
            data-english-placeholder="E.g. the Smiths"
          />
        </label>
        <div class="pair">
          <label class="field"><span>${spokenLabel('Data *', 'Day *')}</span><input id="reservation-day" type="date" data-ahead max=${LAST_DAY} /></label>
          <label class="field"><span>${spokenLabel('Orario *', 'Time *')}</span><input id="reservation-time" type="time" @input=${deriveDay} /></label>
        </div>
        <div class="pair">
          <label class="field">
            <span>${spokenLabel('N° Persone *', 'People *')}</span>
            <input id="reservation-people" type="text" autocomplete="off" inputmode="numeric" />
          </label>
          <label class="field">
            <span>${spokenLabel('Telefono', 'Phone')}</span>
            <input
              id="reservation-phone"
              type="text"
              inputmode="tel"
              autocomplete="off"
              placeholder="Numero cliente"
              data-english-placeholder="Number"
            />
          </label>
        </div>
        <label class="field">
          <span>${spokenLabel('Tavolo (Opzionale)', 'Table (optional)')}</span>
          <select id="reservation-table"></select>
        </label>
        <label class="field">
          <span>${spokenLabel('Note Speciali', 'Special notes')}</span>
          <textarea
            id="reservation-note"
            rows="2"
            placeholder="Es. Seggiolone, Celiaco, Compleanno..."
            data-english-placeholder="E.g. high chair, coeliac, birthday..."
          ></textarea>
        </label>
        <div class="toolbar">
          <button id="btn-save-reservation" type="submit" class="btn"></button>
          <button id="btn-cancel-reservation" type="button" class="btn btn-quiet hidden" @click=${startNewReservation}>
            ${label('js_annulla_btn')}
          </button>
        </div>
      </form>
    `,
  }),
};

/** The reservation being edited; `null` for a new one. */
export let ID_PRENOTAZIONE_IN_MODIFICA: string | null = null;

/** Which reservations the list shows: today's, or all. */
export let FILTRO_PRENOTAZIONI: ReservationFilter = 'oggi';

/** Opens the reservations with an empty form. */
export function apriLibroPrenotazioni() {
  startNewReservation();
  filtraPrenotazioni('oggi');
  openSheet(BOOK);
}

/** Empties the form for a new reservation, and sets its day to today. */
function startNewReservation() {
  emptyForm();
  field('reservation-day').value = automaticDay;
}

/**
 * The day that the form has filled in by itself. If the field shows another day, the user has chosen it, and it stays.
 */
let automaticDay = '';

/**
 * Proposes the reservation's day to match its time, unless the user has chosen a day. If the dialog stays open
 * overnight, the proposal moves on.
 */
function deriveDay() {
  if (!automaticDay || field('reservation-day').value !== automaticDay) return;
  automaticDay = dayOfTime(field('reservation-time').value);
  field('reservation-day').value = automaticDay;
}

/** A save must not empty the form if the user has meanwhile begun another reservation. */
const startFilling = latestOnly();
let isSameFilling = startFilling();

/** Empties the form, but keeps a chosen day for the next guest of the same evening. */
function emptyForm() {
  fillForm(null);
  deriveDay();
  automaticDay = getOggiLocaleIso();
}

/** The reservation as loaded into the form. Only changes are saved: a colleague may have edited other fields. */
let loadedReservation: Partial<EnteredReservation> = {};

function setEditedReservation(id: string | null) {
  ID_PRENOTAZIONE_IN_MODIFICA = id;
  show('btn-cancel-reservation', id !== null);
  // The form may stand beside the list, so it needs a heading of its own.
  write(
    'reservation-entered',
    id
      ? `📝 ${loadedReservation.nome_cliente}`
      : `➕ ${spoken('Aggiungi Prenotazione', 'Add a reservation')}`,
  );
  write(
    'btn-save-reservation',
    id
      ? spoken('💾 Aggiorna Prenotazione', '💾 Update reservation')
      : spoken('💾 Salva Prenotazione', '💾 Save reservation'),
  );
}

function fillForm(id: string | null, reservation?: EnteredReservation) {
  isSameFilling = startFilling();
  loadedReservation = reservation ?? {};
  markFormFilled(element('reservation-form')!);
  setEditedReservation(id);
  emptyFields(element('reservation-form')!, ['reservation-day']);
  field('reservation-people').value = String(reservation?.coperti || 2);
  offerTables(reservation?.tavolo_assegnato ?? '');
  if (!reservation) return;
  field('reservation-name').value = reservation.nome_cliente;
  field('reservation-time').value = reservation.ora_prenotazione;
  field('reservation-phone').value = reservation.telefono;
  field('reservation-note').value = reservation.note;
}

/** Lists the tables of all dining rooms. If the chosen table is gone, none is selected. */
function offerTables(chosen: string) {
  const rooms = CONFIG_SALE.value.map(({ nome, tavoli }) => {
    const room = document.createElement('optgroup');
    room.label = `📍 ${nome}`;
    room.append(
      ...tavoli.map(
        (tavolo) => new Option(`${spoken('Tavolo', 'Table')} ${tavolo}`, tableKey({ sala: nome, tavolo })),
      ),
    );
    return room;
  });
  const tables = field<HTMLSelectElement>('reservation-table');
  tables.replaceChildren(new Option(spoken('Nessuno (Da assegnare)', 'None yet'), ''), ...rooms);
  if (chosen && !areRoomsRead.value) tables.add(new Option(chosen));
  tables.value = chosen;
  if (tables.selectedIndex < 0) tables.value = '';
}

/** Updates the offered tables: the dining rooms may be loaded or changed while the dialog is open. */
export const refreshTables = () =>
  isDisplayed(BOOK) && offerTables(field<HTMLSelectElement>('reservation-table').value);

/**
 * Loads a reservation into the form. Unsaved changes of the same reservation stay. Asks the user before other unsaved
 * input is lost.
 */
export async function apriModificaPrenotazioneTavolo(id: string) {
  const form = element('reservation-form')!;
  if (hasUnsavedInput(form) && (await staysInForm(form, id === ID_PRENOTAZIONE_IN_MODIFICA))) return;
  const reservation = PRENOTAZIONI_MAP.value[id];
  if (!reservation) return;
  fillForm(id, reservation);
  automaticDay = automaticDayOf(reservation.data_prenotazione, reservation.ora_prenotazione);
  field('reservation-day').value = reservation.data_prenotazione;
  goToForm(form);
}

export async function salvaNuovaPrenotazione() {
  const store = openStore();
  if (!store) return;
  const typed = (id: string) => field(id).value.trim();
  if (isMistypedCount('reservation-people')) return;
  const coperti = typedCount(typed('reservation-people')) ?? -1;
  const entered: EnteredReservation = {
    nome_cliente: typed('reservation-name'),
    data_prenotazione: typed('reservation-day'),
    ora_prenotazione: typed('reservation-time'),
    coperti,
    tavolo_assegnato: typed('reservation-table'),
    telefono: typed('reservation-phone'),
    note: typed('reservation-note'),
  };
  if (!entered.nome_cliente || !entered.data_prenotazione || !entered.ora_prenotazione || !(coperti >= 0))
    return showCustomAlert(
      spoken(html`Compila Nome, Data, Ora e Coperti.`, html`Fill in name, day, time and people.`),
      spoken('Dati Incompleti', 'Incomplete Data'),
      '⚠️',
    );

  const before = ID_PRENOTAZIONE_IN_MODIFICA;
  const [isAsSent, id] = [isSameFilling, before ?? newReservationId(store)];
  const changes = changesOf(entered, loadedReservation);
  const isKept = await saveForm('btn-save-reservation', {
    write: () => (before ? changeReservation(store, id, changes) : addReservation(store, id, entered)),
    empty: () => isAsSent() && emptyForm(),
    failed(error) {
      console.warn(error);
      return showCustomAlert(
        spoken(html`Errore salvataggio.`, html`It could not be saved.`),
        spoken('Errore', 'Error'),
        '❌',
      );
    },
  });
  if (!isKept) return;
  readAllIfShown();
  showSaved(entered);
}

/**
 * Confirms the save, and names the day: the list may show only today, and the user might enter the reservation again.
 */
const showSaved = ({ nome_cliente, data_prenotazione, ora_prenotazione }: EnteredReservation) =>
  showPassingAlert(
    html`${spoken('Prenotazione salvata:', 'Reservation saved:')} <b>${nome_cliente}</b>, ${dateText(data_prenotazione)} ${ora_prenotazione}`,
    text('js_successo'),
    '✅',
  );

/** Shows today's reservations, or all. */
export function filtraPrenotazioni(filter: ReservationFilter) {
  FILTRO_PRENOTAZIONI = filter;
  pastHoursShown = INITIAL_PAST_HOURS;
  drawBook();
  readAllIfShown();
}

/** Reads past reservations again if they are shown: they have no listener. */
function readAllIfShown() {
  if (FILTRO_PRENOTAZIONI === 'tutte') readEarlierReservations().catch(console.warn);
}

/** How many groups of past reservations are shown at first. Each group covers one hour of a day. */
const INITIAL_PAST_HOURS = 20;
let pastHoursShown = INITIAL_PAST_HOURS;

function showMorePast() {
  pastHoursShown *= 5;
  drawBook();
}

/** Draws the list of reservations, and above it the number of today's. */
function drawBook() {
  const filter = FILTRO_PRENOTAZIONI;
  markTab(element(`reservations-${filter}`)!);
  const today = reservationsOfToday();
  write(
    'reservation-count',
    areReservationsRead()
      ? `${today.length} ${spoken('Tavoli', today.length === 1 ? 'table' : 'tables')} (${peopleOf(today)} ${spoken('Persone', 'people')})`
      : '',
  );
  const all = byHour(
    filter === 'oggi' ? today : Object.values(PRENOTAZIONI_MAP.value),
    filter,
    getOggiLocaleIso(),
  );
  const past = all.filter(({ isPast }) => isPast).length;
  const groups = all.slice(Math.max(0, past - pastHoursShown));
  const more = html`
    <button type="button" class="btn btn-quiet" @click=${showMorePast}>
      ${spoken('Mostra le precedenti', 'Show earlier ones')}
    </button>
  `;
  render(
    groups.length
      ? html`${past > pastHoursShown ? more : nothing} ${groups.map(hourGroup)}`
      : areReservationsRead()
        ? html`<p class="empty">${spoken('Nessuna prenotazione trovata.', 'No reservation.')}</p>`
        : notReceived(),
    element('reservation-list')!,
  );
}

const notReceived = () => html`
  <p class="notice warn" role="status">
    ${spoken(
      'Prenotazioni non ancora ricevute. Senza rete questo dispositivo non sa chi viene: appena torna, arrivano da sole.',
      'No reservations received yet. Without a network this device does not know who is coming: they come by themselves once it is back.',
    )}
  </p>
`;

/** Redraws the reservations if their dialog is open. */
export function refreshBook() {
  if (!isDisplayed(BOOK)) return;
  if (!ID_PRENOTAZIONE_IN_MODIFICA) deriveDay();
  drawBook();
}

const hourGroup = ({ label, reservations }: HourGroup) => html`
  <section class="reservations">
    <h3>${label} <span class="muted small">${reservations.length} ${spoken('Tavoli', reservations.length === 1 ? 'table' : 'tables')} (${peopleOf(reservations)}p)</span></h3>
    ${listed(reservations, reservationCard, '')}
  </section>
`;

const reservationCard = ({ id, nome_cliente, coperti, ora_prenotazione, ...more }: ListedReservation) => html`
  <li>
    <div class="reservation-text">
      <strong>${nome_cliente}</strong>
      <p><b>🕒 ${ora_prenotazione}</b> <b>👥 ${coperti}p</b></p>
      <p>
        ${
          more.tavolo_assegnato
            ? html`<span>📍 ${more.tavolo_assegnato.replace('|', spoken(' - Tav. ', ' - table '))}</span>`
            : html`<span class="chip warn">⚠️ ${spoken('Da Assegnare', 'No table yet')}</span>`
        }
        ${more.telefono && html`<span>📞 ${more.telefono}</span>`}
      </p>
      ${more.note && html`<p class="reservation-note">⚠️ ${more.note}</p>`}
    </div>
    <div class="reservation-buttons">
      <button
        type="button"
        class="btn btn-quiet btn-icon"
        title=${spoken('Modifica Dati', 'Edit')}
        @click=${() => apriModificaPrenotazioneTavolo(id)}
      >📝</button>
      ${
        may('deleteReservations')
          ? html`<button
              type="button"
              class="btn btn-quiet btn-icon"
              title=${spoken('Elimina', 'Delete')}
              @click=${() => eliminaPrenotazioneTavolo(id)}
            >🗑️</button>`
          : nothing
      }
    </div>
  </li>
`;

export async function eliminaPrenotazioneTavolo(id: string) {
  const store = openStore();
  const { nome_cliente, ora_prenotazione } = PRENOTAZIONI_MAP.value[id] ?? {};
  const isCertain = await showCustomConfirm(
    html`
      ${spoken(
        'Sei sicuro di voler eliminare questa prenotazione?',
        'Do you really want to delete this reservation?',
      )}<br /><b>${nome_cliente}</b> ${ora_prenotazione}
    `,
    spoken('Conferma Eliminazione', 'Confirm Deletion'),
    '⚠️',
    spoken('Sì, Elimina', 'Yes, delete'),
    spoken('Annulla', 'Cancel'),
  );
  if (!isCertain || !store || !(await save({ write: () => deleteReservation(store, id) }))) return;
  // The form still contains the deleted reservation: saving it now adds a new one.
  if (id === ID_PRENOTAZIONE_IN_MODIFICA) setEditedReservation(null);
  readAllIfShown();
}
