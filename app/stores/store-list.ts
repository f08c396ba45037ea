import type { QuerySnapshot } from 'firebase/firestore';
import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { followAlways } from '../ground/listeners';
import { element, refill } from '../ground/page';
import { isAnswer } from '../ground/reading';
import { isInsideOperationalUnit } from '../ground/state';
import { label, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { configureLocale } from './configuration';
import { deleteLocale } from './deletion';
import { type StoreRecord, storeIcon, storeRecords } from './store-record';

interface Store {
  name: string;
  record: StoreRecord;
}

export const storeTable = html`
  <div class="table">
    <table>
      <thead>
        <tr>
          <th>${label('opt_th_nome')}</th>
          <th>${label('opt_th_azioni')}</th>
        </tr>
      </thead>
      <tbody id="admin-locales-list"></tbody>
    </table>
  </div>
`;

const put = (rows: unknown) => render(rows, element('admin-locales-list')!);

const message = (words: string) => html`<tr><td colspan="2" class="muted">${words}</td></tr>`;

export const announceStoreList = () => put(message(`⏳ ${text('opt_caricamento_unita_testo')}`));

let followed = false;

/** Lists all stores on the options screen and in the report centre. Does nothing while the user works in a store. */
export function loadAdminLocalesList() {
  if (followed || isInsideOperationalUnit()) return;
  followed = true;
  followAlways(
    storeRecords(),
    // An empty cache does not mean that there are no stores.
    (found) => isAnswer(found) && showStores(byName(found)),
    (error) => {
      console.warn('Store list:', error.message);
      followed = false;
    },
  );
}

function byName({ docs }: QuerySnapshot<StoreRecord>): Store[] {
  const { compare } = new Intl.Collator();
  return docs
    .map((document) => ({ name: document.id, record: document.data() }))
    .sort((one, other) => compare(one.name, other.name));
}

function showStores(stores: Store[]) {
  // Keep each store's row element: otherwise a click during an update could hit the wrong store.
  put(stores.length ? repeat(stores, ({ name }) => name, row) : message(text('js_nessuna_unita_salvata')));
  if (!isInsideOperationalUnit()) refill('print-sa-locale', [wholeGroup(), ...stores.map(option)]);
}

const row = ({ name, record }: Store) => html`
  <tr>
    <td>${storeIcon(record.type)} <strong>${name}</strong></td>
    <td>
      <div class="toolbar">
        ${rowButton('⚙️', text('js_opzioni_store'), name, () => configureLocale(name))}
        ${rowButton('🗑️', text('js_elimina_store'), name, () => deleteLocale(name))}
      </div>
    </td>
  </tr>
`;

const wholeGroup = () => ['ALL', `🌍 ${text('js_tutte_le_unita')} (${text('js_vista_globale')})`] as const;

const option = ({ name, record }: Store) => [name, `${storeIcon(record.type)} ${name}`] as const;
