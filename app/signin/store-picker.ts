import './store-picker.css';
import { getDoc, getDocFromCache, getDocs, getDocsFromCache } from 'firebase/firestore';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readMany, readManyKept } from '../ground/bulk';
import { auth } from '../ground/cloud';
import { operations } from '../ground/operations';
import { element, show } from '../ground/page';
import { showSoon } from '../ground/silence';
import { type StoreType, state } from '../ground/state';
import { calendarDay, startOfDay } from '../shell/dates';
import { text } from '../shell/dictionary';
import { assignedStores, mayEnter, roleRecord } from '../stores/role-record';
import { type StoreRecord, storeIcon, storeRecords } from '../stores/store-record';
import { roomStatus, tellsOfCleaning } from './room-status';
import { selectLocale } from './store-entry';

interface Store {
  name: string;
  record: StoreRecord;
}

const GROUPS: { type: StoreType; heading: () => string }[] = [
  { type: 'fisso', heading: () => text('js_sedi_fisse') },
  { type: 'rooms', heading: () => 'Strutture Ricettive' },
  { type: 'mobile', heading: () => text('js_mezzi_mobili') },
];

let draws = 0;

/** Lists the stores that the signed-in user may enter. The draw that was begun last is the one that is shown. */
export async function loadLocalesForSelection() {
  const list = element('location-buttons-list');
  if (!list) return;
  const draw = ++draws;
  const put = (content: unknown) => draw === draws && render(content, list);

  const officeRole = ['superadmin', 'tech', 'receptionist'].includes(state.CURRENT_ROLE);
  show('btn-back-sa-list', officeRole);
  put(html`<p class="empty">${text('js_caricamento')}</p>`);
  try {
    await showSoon(offer(SERVER), () => offer(DEVICE), put);
  } catch (error) {
    console.warn(error);
    put(html`<p class="notice bad" role="alert">
      ${text('js_errore_connessione')}
    </p>`);
  }
}

/** Where the picker can ask: this device remembers the stores, but not who else has cleaned a room today. */
const SERVER = { document: getDoc, documents: getDocs, rows: readMany };
const DEVICE: typeof SERVER = { document: getDocFromCache, documents: getDocsFromCache, rows: readManyKept };

async function offer(ask: typeof SERVER) {
  const [role, records, cleaned] = await Promise.all([
    ask.document(roleRecord(auth.currentUser?.email ?? '')),
    ask.documents(storeRecords()),
    cleanedToday(ask.rows),
  ]);
  if (records.empty && records.metadata.fromCache) throw new Error('This device remembers no store.');
  if (records.empty) return emptyRegistry;
  const assigned = assignedStores(role.data());
  const stores = records.docs
    .map((document) => ({ name: document.id, record: document.data() }))
    .filter((store) => mayEnter(assigned, store.name));
  return groups(stores, cleaned);
}

/** The stores of which today's register tells that they have been made ready. */
async function cleanedToday(read: typeof readMany): Promise<Set<string>> {
  const today = await read<{ fase?: string; locale: string }>({
    from: 'registri_haccp',
    where: [['timestamp', '>=', startOfDay().getTime()]],
  });
  return new Set(today.filter((row) => tellsOfCleaning(row.data.fase)).map((row) => row.data.locale));
}

function groups(stores: Store[], cleaned: Set<string>) {
  const frontDesk = state.CURRENT_ROLE === 'receptionist';
  const offered = GROUPS.filter((group) => !frontDesk || group.type === 'rooms')
    .map((group) => ({
      ...group,
      stores: stores.filter((store) => (store.record.type ?? 'fisso') === group.type),
    }))
    .filter((group) => group.stores.length > 0);
  if (offered.length === 0) return frontDesk ? noRooms : nothingAssigned;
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
            (store) => tile(store, cleaned.has(store.name), frontDesk),
          )}
        </ul>
      </details>
    `,
  );
}

function tile({ name, record }: Store, cleaned: boolean, frontDesk: boolean) {
  const isRoom = record.type === 'rooms';
  const status = isRoom ? roomStatus(record, cleaned, calendarDay()) : null;
  const serves = ['superadmin', 'admin', 'tech', 'receptionist'].includes(state.CURRENT_ROLE);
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
      ${isRoom && serves ? sideButton('🛎️', 'Reception / Gestione Camere', operations.openRoomsManagement, name) : nothing}
      ${isRoom && serves ? sideButton('🍹', 'Conto Minibar / Consumazioni', operations.openMinibarAccount, name) : nothing}
      ${frontDesk ? nothing : sideButton('📂', 'Fascicolo Documenti', operations.openDocumentiHub, name)}
    </li>
  `;
}

/** A button beside a tile; where its module is not there, neither is the button. */
const sideButton = (
  icon: string,
  hint: string,
  open: ((store: string) => void) | undefined,
  store: string,
) =>
  open
    ? html`<button type="button" class="store-side" title=${hint} aria-label="${hint}: ${store}" @click=${() => open(store)}>${icon}</button>`
    : nothing;

const emptyRegistry = html`<p class="empty">
  Nessuna unità operativa presente nel sistema.<br /><br />
  Accedi alla <b>Gestione Totale 🛠️</b> per iniziare a configurare la struttura.
</p>`;

const noRooms = html`<p class="empty">
  Nessuna camera trovata.<br />L'Amministratore deve prima configurare la struttura.
</p>`;

const nothingAssigned = html`<p class="empty">
  Non hai ancora nessun locale assegnato.<br />Contatta il Superadmin.
</p>`;
