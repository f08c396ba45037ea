// biome-ignore lint/style/noRestrictedImports: both documents must come from the same source, which showSoon chooses
import { getDoc, getDocFromCache, getDocs, getDocsFromCache } from 'firebase/firestore';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { drawInIdleTime } from '../frame/deferred-drawing';
import { auth } from '../ground/cloud';
import { latestOnly } from '../ground/latest';
import { follow, stopOf } from '../ground/listeners';
import { operations } from '../ground/operations';
import { element, isDisplayed, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import { select } from '../ground/selection';
import { type StoreType, state } from '../ground/state';
import { pause, showSoon } from '../ground/timeouts';
import { calendarDay } from '../shell/dates';
import { spoken, text } from '../shell/dictionary';
import { assignedStores, mayEnter, roleRecord } from '../shell/role-record';
import { type StoreRecord, storeIcon, storeRecords, storesOf } from '../stores/store-record';
import { followCleanedRooms, type RoomPhase } from '../workflow/cleaned-rooms-record';
import { makesReady } from '../workflow/room-state';
import { isPicture, keepPicture, replacePicture } from './first-screen';
import { roomStatus } from './room-status';
import { selectLocale } from './store-entry';

interface Store {
  name: string;
  record: StoreRecord;
}

const GROUPS: { type: StoreType; heading: () => string }[] = [
  { type: 'fisso', heading: () => text('js_sedi_fisse') },
  { type: 'rooms', heading: () => spoken('Strutture Ricettive', 'Hotel Rooms') },
  { type: 'mobile', heading: () => text('js_mezzi_mobili') },
];

const startDrawing = latestOnly();

/** The displayed stores; `null` if the company has none, `undefined` while they are unknown. */
let stores: Store[] | null | undefined;

/** Today's cleanings of rooms, and the day and the rooms for which they were read. */
let cleaned: RoomPhase[] | undefined;
let followedRooms = '';

const SLOT = 'unsubStoreChoice';

/** Reloads the choice of stores if the state of its hotel rooms may be outdated. */
export const refreshRooms = () =>
  followedRooms &&
  (!stopOf(SLOT) || !followedRooms.startsWith(calendarDay())) &&
  loadLocalesForSelection(true);

/**
 * Lists the signed-in user's stores, and adds the state of hotel rooms once it is known. With `isRefresh`, a visible
 * list stays until the new one has loaded.
 */
export async function loadLocalesForSelection(isRefresh = false) {
  const list = element('location-buttons-list');
  if (!list || (isRefresh && !isDisplayed('location-select-card'))) return;
  const isLatest = startDrawing();
  const put = (content: unknown) => isLatest() && replacePicture(list, () => render(content, list));

  show('btn-back-sa-list', may('chooseWorkspace'));
  if (!isRefresh) {
    stores = undefined;
    cleaned = undefined;
    if (!isPicture(list))
      put(html`
      <div class="awaited" role="status"><span class="unseen">${text('js_caricamento')}</span><i></i><i></i><i></i></div>
    `);
  }
  if (!isRefresh || !stopOf(SLOT)) followedRooms = '';

  const showStores = (found: Store[] | null) => {
    if (!isLatest()) return;
    stores = found;
    draw();
    followRooms(found?.filter(isRoom).map(({ name }) => name) ?? []);
  };
  // Usually, `readStores` sends the same query as the listener below, so Firestore reads the stores only once.
  const offered = storesOf(state.CURRENT_USER_LOCALS ?? ['ALL']);
  follow(SLOT, offered, ({ metadata }) => {
    if (stores !== undefined && !metadata.fromCache) readStores(DEVICE).then(showStores, console.warn);
  });
  try {
    await showSoon(readStores(SERVER), () => readStores(DEVICE), showStores);
  } catch (error) {
    console.warn(error);
    put(html`<p class="notice bad" role="alert">
      ${text('js_errore_connessione')}
    </p>`);
    drawInIdleTime();
    // Show the stores as soon as the server answers again.
    readSoon(offered).then(() => {
      if (isLatest()) loadLocalesForSelection();
    }, console.warn);
  }
}

function draw() {
  if (stores === undefined) return;
  const list = element('location-buttons-list')!;
  replacePicture(list, () => render(stores ? groups(stores) : emptyRegistry(), list));
  drawInIdleTime();
  clearTimeout(pictureTimer);
  if (!may('chooseWorkspace'))
    pictureTimer = setTimeout(() => keepPicture('location-select-card'), PICTURE_DELAY);
}

let pictureTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Delay before the list of stores is saved for the next start, in ms. Changes that arrive together are saved only once.
 */
const PICTURE_DELAY = 100;

function followRooms(rooms: string[]) {
  const wanted = [calendarDay(), ...rooms].join('/');
  if (!rooms.length || followedRooms === wanted) return;
  followedRooms = wanted;
  const showCleaned = (found: RoomPhase[]) => {
    if (followedRooms !== wanted) return;
    cleaned = found;
    draw();
  };
  followCleanedRooms(rooms, calendarDay(), showCleaned);
  pause(CLEANINGS_TIMEOUT).then(() => cleaned || showCleaned([]));
}

/** Timeout for today's cleanings, in ms. After that, the state of the rooms is shown without them. */
const CLEANINGS_TIMEOUT = 1000;

const SERVER = { document: getDoc, documents: getDocs };
const DEVICE: typeof SERVER = { document: getDocFromCache, documents: getDocsFromCache };

/** Returns the stores that the signed-in user may enter; `null` if the company has none. */
async function readStores(ask: typeof SERVER): Promise<Store[] | null> {
  const role = await ask.document(roleRecord(auth.currentUser?.email ?? ''));
  const assigned = assignedStores(role.data());
  const records = await ask.documents(storesOf(assigned));
  if (records.empty && records.metadata.fromCache) throw new Error('This device remembers no store.');
  // None of the assigned stores exists: find out whether the company has any.
  if (records.empty && (await ask.documents(select({ from: storeRecords(), limit: 1 }))).empty) return null;
  return records.docs
    .map((document) => ({ name: document.id, record: document.data() }))
    .filter((store) => mayEnter(assigned, store.name));
}

const isRoom = ({ record }: Store) => record.type === 'rooms';

function groups(stores: Store[]) {
  const frontDesk = state.CURRENT_ROLE === 'receptionist';
  const offered = GROUPS.filter((group) => !frontDesk || group.type === 'rooms')
    .map((group) => ({
      ...group,
      stores: stores.filter((store) => (store.record.type ?? 'fisso') === group.type),
    }))
    .filter((group) => group.stores.length > 0);
  if (offered.length === 0) return frontDesk ? noRooms() : nothingAssigned();
  return offered.map(
    (group) => html`
      <details class="fold">
        <summary>
          <span aria-hidden="true">${storeIcon(group.type)}</span>
          <span>${group.heading()}</span>
          <span class="chip">${group.stores.length}</span>
        </summary>
        <ul class="tiles">
          ${repeat(
            group.stores,
            ({ name }) => name,
            (store) => tile(store, frontDesk),
          )}
        </ul>
      </details>
    `,
  );
}

function tile(store: Store, frontDesk: boolean) {
  const { name, record } = store;
  const room = isRoom(store);
  const isReady = cleaned?.some((phase) => phase.locale === name && makesReady(phase, record));
  const status = room && isReady !== undefined ? roomStatus(record, isReady, calendarDay()) : null;
  const serves = may('serveRooms');
  const body = html`
    <span aria-hidden="true">${storeIcon(record.type)}</span>
    <strong>${name}</strong>
    ${status ? html`<span class="chip ${status.tone}">${status.label}</span>` : nothing}
  `;
  return html`
    <li class="store">
      ${
        frontDesk
          ? html`<div class="store-body">${body}</div>`
          : html`<button type="button" class="store-body" @click=${() => selectLocale(name)}>${body}</button>`
      }
      ${room && serves ? sideButton('🛎️', 'Reception', spoken('Reception / Gestione Camere', 'Reception / Rooms'), operations.openRoomsManagement, name) : nothing}
      ${room && serves ? sideButton('🍹', 'Minibar', spoken('Conto Minibar / Consumazioni', 'Minibar Bill'), operations.openMinibarAccount, name) : nothing}
      ${frontDesk ? nothing : sideButton('📂', spoken('Documenti', 'Documents'), spoken('Fascicolo Documenti', 'Documents File'), operations.openDocumentiHub, name)}
    </li>
  `;
}

/** A button beside a store's tile. Without the function `open`, there is no button. */
const sideButton = (
  icon: string,
  name: string,
  hint: string,
  open: ((store: string) => void) | undefined,
  store: string,
) =>
  open
    ? html`<button type="button" class="store-side" title=${hint} aria-label="${hint}: ${store}" @click=${() => open(store)}>${icon}<span class="side-name">${name}</span></button>`
    : nothing;

const emptyRegistry = () => html`<p class="empty">
  ${spoken(
    html`Nessuna unità operativa presente nel sistema.<br /><br />
      Accedi alla <b>Gestione Totale 🛠️</b> per iniziare a configurare la struttura.`,
    html`There is no store in the system yet.<br /><br />
      Open <b>Full Management 🛠️</b> to begin setting up the company.`,
  )}
</p>`;

const noRooms = () => html`<p class="empty">
  ${spoken(
    html`Nessuna camera trovata.<br />L'Amministratore deve prima configurare la struttura.`,
    html`No rooms found.<br />The manager has to set up the rooms first.`,
  )}
</p>`;

const nothingAssigned = () => html`<p class="empty">
  ${spoken(
    html`Non hai ancora nessun locale assegnato.<br />Contatta il Superadmin.`,
    html`No store is assigned to you yet.<br />Please ask the Superadmin.`,
  )}
</p>`;
