import { html, nothing, render } from 'lit-html';
import { element, field, isDisplayed } from '../../ground/page';
import { isManager, openStore } from '../../ground/state';
import { showCustomAlert, showCustomConfirm, showCustomPrompt, showFailure } from '../../shell/dialogs';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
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
import { areRoomsRead, CONFIG_SALE, changeRooms, type Room } from './rooms-record';
import './rooms-editor.css';

const EDITOR = 'modal-config-sale';

/** Where the rooms are laid out. Every change is saved at once. */
export const roomsEditor: Sheet = {
  id: EDITOR,
  heading: html`⚙️ Configura Sale e Tavoli`,
  content: html`
    <p class="muted small">Crea le zone del tuo locale e indica il numero di tavoli per ciascuna.</p>
    <form class="rooms-add" novalidate @submit=${addSalaComande}>
      <input id="new-room-name" type="text" autocomplete="off" aria-label="Nome" placeholder="Nome (es. Veranda)" />
      <input
        id="new-room-tables"
        type="number"
        inputmode="numeric"
        min="1"
        aria-label="Numero di tavoli"
        placeholder="N. Tavoli"
      />
      <button type="submit" class="btn"><span class="sign">➕</span> Aggiungi</button>
    </form>
    <div id="rooms-list" class="stack"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => closeSheet(EDITOR)}>Chiudi</button>
    </div>
  `,
};

export async function openConfiguraTavoli() {
  if (!isManager())
    return showCustomAlert(html`Non hai i permessi per configurare le sale.`, 'Accesso Negato', '⛔');
  renderSaleConfigList();
  openSheet(EDITOR);
}

export const refreshRoomsEditor = () => isDisplayed(EDITOR) && renderSaleConfigList();

export function renderSaleConfigList() {
  const rooms = CONFIG_SALE.value;
  render(
    rooms.length
      ? rooms.map((room, position) => roomCard(room, position, rooms.length - 1))
      : html`<p class="empty">${areRoomsRead.value ? 'Nessuna sala configurata.' : 'Caricamento...'}</p>`,
    element('rooms-list')!,
  );
}

const arrow = (sign: string, title: string, isThere: boolean, press: () => void) =>
  isThere
    ? html`<button type="button" class="room-arrow" title=${title} @click=${press}>${sign}</button>`
    : nothing;

const roomCard = ({ nome, tavoli }: Room, position: number, last: number) => html`
  <section class="card stack">
    <header class="toolbar room-head">
      <h3 class="push">${nome} <span class="muted small">${tavoli.length} Tavoli</span></h3>
      ${arrow('⬆️', 'Sposta Su', position > 0, () => spostaSala(position, -1))}
      ${arrow('⬇️', 'Sposta Giù', position < last, () => spostaSala(position, 1))}
    </header>
    <ul class="room-tables">
      ${tavoli.map(
        (tavolo, table) => html`
          <li>
            ${arrow('◀️', 'Sposta a Sinistra', table > 0, () => spostaTavolo(position, table, -1))}
            <button
              type="button"
              class="room-table"
              title="Clicca per rinominare (svuota per eliminare)"
              @click=${() => rinominaTavolo(position, table)}
            >${tavolo} <span>✏️</span></button>
            ${arrow('▶️', 'Sposta a Destra', table < tavoli.length - 1, () => spostaTavolo(position, table, 1))}
          </li>
        `,
      )}
    </ul>
    <p class="muted small">Clicca le frecce per riordinare. Clicca il nome per modificare.</p>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => aggiungiTavoloSala(position)}>+ Tavolo</button>
      <button type="button" class="btn btn-quiet" @click=${() => removeSalaComande(position)}>🗑️ Elimina Sala</button>
    </div>
  </section>
`;

export async function addSalaComande() {
  const [name, tables] = [field('new-room-name'), field('new-room-tables')];
  const nome = name.value.trim();
  const count = Number.parseInt(tables.value, 10);
  if (!nome || !(count > 0))
    return showCustomAlert(
      html`Inserisci un nome valido e un numero di tavoli maggiore di 0.`,
      'Dati Errati',
    );
  if (!(await saveSaleConfigToDB((rooms) => withRoom(rooms, nome, count), ['sala', nome, count]))) return;
  name.value = '';
  tables.value = '';
}

export function aggiungiTavoloSala(room: number) {
  const pressed = pressedRoom(room);
  return saveSaleConfigToDB((rooms) => withTables(rooms, pressed, withTable));
}

/** Gives a table another name; without one it is removed. */
export async function rinominaTavolo(room: number, table: number) {
  const [inRoom, pressed] = [pressedRoom(room), pressedTable(room, table)];
  const name = await showCustomPrompt(
    html`
      Inserisci il nuovo nome/numero per:<br />Tavolo "${pressed.name}"<br /><br />(Lascia vuoto per ELIMINARE il
      tavolo)
    `,
    '',
    `Modifica Tavolo - ${inRoom.name}`,
  );
  if (name === null) return;
  await saveSaleConfigToDB((rooms) =>
    withTables(rooms, inRoom, (tables) => withTableNamed(tables, pressed, name.trim())),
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
  const question = html`Sei sicuro di voler eliminare questa intera sala?`;
  if (await showCustomConfirm(question, 'Conferma Eliminazione', '🗑️'))
    await saveSaleConfigToDB((rooms) => withoutRoom(rooms, pressed));
}

const pressedRoom = (position: number): Pressed => ({ position, name: CONFIG_SALE.value[position]!.nome });

const pressedTable = (room: number, position: number): Pressed => ({
  position,
  name: CONFIG_SALE.value[room]!.tavoli[position]!,
});

/** Whoever presses an arrow three times means three steps: one is saved after the other. */
let saving: Promise<unknown> = Promise.resolve();

/** Saves a change of the rooms, and says whether it has arrived. */
export function saveSaleConfigToDB(change: (rooms: Room[]) => Room[], asked?: unknown): Promise<boolean> {
  const store = openStore();
  const mine = saving.then(async () => {
    if (!store) return false;
    try {
      const rooms = await changeRooms(store, change, asked);
      if (store === openStore()) CONFIG_SALE.value = rooms;
      return true;
    } catch (error) {
      console.warn('Errore salvataggio sale:', error);
      showFailure('Errore di salvataggio. ', error, 'Errore');
      return false;
    }
  });
  saving = mine;
  return mine;
}
