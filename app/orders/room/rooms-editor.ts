import { html, nothing, render } from 'lit-html';
import { typedCount } from '../../ground/numbers';
import { element, field, isDisplayed } from '../../ground/page';
import { may } from '../../ground/rights';
import { openStore, perStore } from '../../ground/state';
import { tableKey } from '../../ordering/order';
import { whileButtonWorks } from '../../shell/busy-button';
import { showCustomAlert, showCustomConfirm, showCustomPrompt, showFailure } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { drawVisibleFirst, visiblePart } from '../../shell/in-sight';
import { isMistypedCount } from '../../shell/mistyped';
import { save } from '../../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { trackEdits } from '../../shell/unsaved';
import { CONFIG_COMANDE_PREFS } from '../options/options-record';
import {
  type Pressed,
  withoutRoom,
  withRoom,
  withRoomMoved,
  withTable,
  withTableMoved,
  withTableNamed,
  withTables,
} from './layout';
import { moveReservations } from './reservation-record';
import { areRoomsRead, CONFIG_SALE, changeRooms, type Room } from './rooms-record';
import './rooms-editor.css';

const EDITOR = 'modal-config-sale';

/** The dialog for dining rooms and tables. Each change is saved on its own. */
export const roomsEditor: Sheet = {
  id: EDITOR,
  heading: html`⚙️ ${spokenLabel('Configura Sale e Tavoli', 'Rooms and tables')}`,
  close: closeEditor,
  content: html`
    <p class="muted small">
      ${spokenLabel(
        'Crea le zone del tuo locale e indica il numero di tavoli per ciascuna.',
        'Create the rooms of your restaurant, and say how many tables each has.',
      )}
    </p>
    <form class="rooms-add" novalidate @submit=${addSalaComande}>
      <input
        id="new-room-name"
        type="text"
        autocomplete="off"
        aria-label="Nome"
        data-english-aria-label="Name"
        placeholder="Nome (es. Veranda)"
        data-english-placeholder="E.g. Terrace"
      />
      <input
        id="new-room-tables"
        type="text" autocomplete="off"
        inputmode="numeric"
        aria-label="Numero di tavoli"
        data-english-aria-label="Number of tables"
        placeholder="N. Tavoli"
        data-english-placeholder="Tables"
      />
      <button id="btn-add-room" type="submit" class="btn"><span class="sign">➕</span> ${spokenLabel('Aggiungi', 'Add')}</button>
    </form>
    <div id="rooms-list" class="stack"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${closeEditor}>
        ${spokenLabel('Chiudi', 'Close')}
      </button>
    </div>
  `,
};

export async function openConfiguraTavoli() {
  if (!may('setUpStore'))
    return showCustomAlert(
      spoken(
        html`Non hai i permessi per configurare le sale.`,
        html`You are not allowed to set up the rooms.`,
      ),
      spoken('Accesso Negato', 'Access Denied'),
      '⛔',
    );
  drawVisibleFirst(renderSaleConfigList);
  openSheet(EDITOR);
}

export const refreshRoomsEditor = () => isDisplayed(EDITOR) && renderSaleConfigList();

export function renderSaleConfigList() {
  const rooms = CONFIG_SALE.value;
  const none = areRoomsRead.value
    ? spoken('Nessuna sala configurata.', 'No dining rooms yet.')
    : spoken('Caricamento...', 'Loading...');
  render(
    rooms.length
      ? rooms.map((room, position) => roomCard(room, position, rooms.length - 1))
      : html`<p class="empty">${none}</p>`,
    element('rooms-list')!,
  );
}

const arrow = (sign: string, title: string, isThere: boolean, press: () => void) =>
  isThere
    ? html`<button type="button" class="room-arrow" title=${title} @click=${press}>${sign}</button>`
    : nothing;

/** How many tables of a dining room are drawn first. The others follow a moment later. */
const SCREENFUL = 60;

const roomCard = ({ nome, tavoli }: Room, position: number, last: number) => html`
  <section class="card stack">
    <header class="toolbar room-head">
      <h3 class="push">${nome} <span class="muted small">${tavoli.length} ${spoken('Tavoli', 'tables')}</span></h3>
      ${arrow('⬆️', spoken('Sposta Su', 'Move up'), position > 0, () => spostaSala(position, -1))}
      ${arrow('⬇️', spoken('Sposta Giù', 'Move down'), position < last, () => spostaSala(position, 1))}
    </header>
    <ul class="room-tables">
      ${visiblePart(tavoli, SCREENFUL).map(
        (tavolo, table) => html`
          <li>
            ${arrow('◀️', spoken('Sposta a Sinistra', 'Move left'), table > 0, () => spostaTavolo(position, table, -1))}
            <button
              type="button"
              class="room-table"
              title=${spoken('Clicca per rinominare (svuota per eliminare)', 'Press to rename (leave empty to delete)')}
              @click=${() => rinominaTavolo(position, table)}
            >${tavolo} <span>✏️</span></button>
            ${arrow('▶️', spoken('Sposta a Destra', 'Move right'), table < tavoli.length - 1, () => spostaTavolo(position, table, 1))}
          </li>
        `,
      )}
    </ul>
    <p class="muted small">
      ${spoken(
        'Clicca le frecce per riordinare. Clicca il nome per modificare.',
        'Press the arrows to move a table, and its name to change it.',
      )}
    </p>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => aggiungiTavoloSala(position)}>+ ${spoken('Tavolo', 'Table')}</button>
      <button type="button" class="btn btn-quiet" @click=${() => removeSalaComande(position)}>🗑️ ${spoken('Elimina Sala', 'Delete room')}</button>
    </div>
  </section>
`;

export async function addSalaComande() {
  const [name, tables] = [field('new-room-name'), field('new-room-tables')];
  const nome = name.value.trim();
  if (isMistypedCount('new-room-tables')) return;
  const count = typedCount(tables.value) ?? 0;
  if (!nome || !(count > 0))
    return showCustomAlert(
      spoken(
        html`Inserisci un nome valido e un numero di tavoli maggiore di 0.`,
        html`Enter a name and a number of tables above 0.`,
      ),
      spoken('Dati Errati', 'Wrong Data'),
    );
  // Empty the form after the save, unless the user has typed meanwhile. A second press must not create the room again.
  const isTypedOn = trackEdits();
  const empty = () => isTypedOn(name.form!) || name.form!.reset();
  await whileButtonWorks('btn-add-room', '⏳...', async () => {
    await saveSaleConfigToDB((rooms) => withRoom(rooms, nome, count), ['sala', nome, count], empty);
  });
}

export function aggiungiTavoloSala(room: number) {
  const pressed = pressedRoom(room);
  return saveSaleConfigToDB((rooms) => withTables(rooms, pressed, withTable));
}

/** Renames a table. An empty name deletes it. */
export async function rinominaTavolo(room: number, table: number) {
  const store = openStore();
  const [inRoom, pressed] = [pressedRoom(room), pressedTable(room, table)];
  const name = await showCustomPrompt(
    spoken(
      html`
        Inserisci il nuovo nome/numero per:<br />Tavolo "${pressed.name}"<br /><br />(Lascia vuoto per ELIMINARE il
        tavolo)
      `,
      html`
        Enter the new name or number of:<br />Table "${pressed.name}"<br /><br />(Leave it empty to DELETE the table)
      `,
    ),
    '',
    `${spoken('Modifica Tavolo', 'Edit Table')} - ${inRoom.name}`,
  );
  if (name === null) return;
  const wanted = name.trim().toUpperCase();
  const isSaved = await saveSaleConfigToDB((rooms) =>
    withTables(rooms, inRoom, (tables) => withTableNamed(tables, pressed, wanted)),
  );
  const keyOf = (tavolo: string) => tableKey({ sala: inRoom.name, tavolo });
  if (!isSaved || wanted === pressed.name || !store || store !== openStore()) return;
  const onCode = outdatedCodes.value.get(keyOf(pressed.name)) ?? pressed.name;
  outdatedCodes.value.delete(keyOf(pressed.name));
  if (!wanted) return;
  if (onCode !== wanted) outdatedCodes.value.set(keyOf(wanted), onCode);
  moveReservations(store, keyOf(pressed.name), keyOf(wanted));
}

/** Old names that the printed QR codes of renamed tables still contain. */
const outdatedCodes = perStore(() => new Map<string, string>());

/**
 * Closes the dialog. If guests can order by phone, reminds the user to print new QR codes for renamed tables: with the
 * old ones, they order for tables that no longer exist.
 */
function closeEditor() {
  closeSheet(EDITOR);
  const before = [...outdatedCodes.value.values()].map((name) => `"${name}"`).join(', ');
  outdatedCodes.value.clear();
  if (before && CONFIG_COMANDE_PREFS.value.self_order_attivo)
    showCustomAlert(
      spoken(
        html`I QR Code sui tavoli rinominati dicono ancora ${before}: ristampali in ⚙️ OPZIONI. Con quelli vecchi gli ordini dal telefono arrivano con i nomi di prima.`,
        html`The QR codes on renamed tables still say ${before}: print them again in ⚙️ OPTIONS. With the old ones, orders from phones arrive under the old names.`,
      ),
      'QR Code',
      '📱',
    );
}

export function spostaSala(room: number, by: number) {
  const pressed = pressedRoom(room);
  return saveSaleConfigToDB((rooms) => withRoomMoved(rooms, pressed, by));
}

export function spostaTavolo(room: number, table: number, by: number) {
  const [inRoom, pressed] = [pressedRoom(room), pressedTable(room, table)];
  return saveSaleConfigToDB((rooms) =>
    withTables(rooms, inRoom, (tables) => withTableMoved(tables, pressed, by)),
  );
}

export async function removeSalaComande(room: number) {
  const pressed = pressedRoom(room);
  const question = spoken(
    html`Sei sicuro di voler eliminare questa intera sala?`,
    html`Do you really want to delete this whole room?`,
  );
  if (await showCustomConfirm(question, spoken('Conferma Eliminazione', 'Confirm Deletion'), '🗑️'))
    await saveSaleConfigToDB((rooms) => withoutRoom(rooms, pressed));
}

const pressedRoom = (position: number): Pressed => ({ position, name: CONFIG_SALE.value[position]!.nome });

const pressedTable = (room: number, position: number): Pressed => ({
  position,
  name: CONFIG_SALE.value[room]!.tavoli[position]!,
});

/** The latest save. The next one waits for it, so that three presses of an arrow button move an entry three times. */
let saving: Promise<unknown> = Promise.resolve();

/**
 * Saves a change of the dining rooms, and returns whether it was stored. The function `empty` clears the form once the
 * change is stored, even if the server confirms it late.
 */
export function saveSaleConfigToDB(
  change: (rooms: Room[]) => Room[],
  asked?: unknown,
  empty?: () => void,
): Promise<boolean> {
  const store = openStore();
  const failed = (error: Error) =>
    showFailure(
      spoken('Errore di salvataggio. ', 'It could not be saved. '),
      error,
      spoken('Errore', 'Error'),
    );
  // Do not show the change before the listener does: it could briefly disappear again.
  const thisChange = saving.then(
    () => store !== null && save({ write: () => changeRooms(store, change, asked), empty, failed }),
  );
  saving = thisChange;
  return thisChange;
}
