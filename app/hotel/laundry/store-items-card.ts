import { html, nothing, render } from 'lit-html';
import { without } from '../../ground/list-changes';
import { element, field, refill } from '../../ground/page';
import { openStore } from '../../ground/state';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../../shell/dictionary';
import { rowButton } from '../../shell/row-button';
import { save } from '../../shell/saving';
import { GLOBAL_LAUNDRY_CATALOG } from './catalogue';
import { LOCAL_LAUNDRY_CONFIG, linenLoaded } from './store-items';
import { changeStoreLinen } from './store-items-record';

const SELECT = 'loc-laundry-item-select';

/** The card in a store's settings that lists the linen items of that store. */
export const storeLinenCard = html`
  <p class="muted small">
    ${spokenLabel(
      'Configura quali capi gestisce questo store (le destinazioni si gestiscono nel Catalogo Globale).',
      'Say which items this store uses (where they are washed is set in the company catalogue).',
    )}
  </p>
  <header>
    <h4>${spokenLabel('Capi Gestiti in questo Store', 'Items Used in This Store')}</h4>
    <p class="muted small">
      ${spokenLabel(
        'Seleziona dal catalogo globale quali capi appaiono nella lista movimenti di questo locale.',
        'Choose from the company catalogue which items this store sends and receives.',
      )}
    </p>
  </header>
  <form class="toolbar" @submit=${addLocalLaundryItem}>
    <select id=${SELECT} data-i18n-label="opt_laundry_capi_testo"></select>
    <button id="btn-add-local-laundry" type="submit" class="btn">${label('opt_btn_agg_testo')}</button>
  </form>
  <div id="loc-laundry-items"></div>
`;

/** Shows the store's items, and offers the other items of the catalogue once the store's items have been read. */
export function renderLocalLaundryConfig() {
  const { items } = LOCAL_LAUNDRY_CONFIG.value;
  const others = linenLoaded.value
    ? GLOBAL_LAUNDRY_CATALOG.items.filter((name) => !items.includes(name))
    : [];
  refill(SELECT, [['', text('js_seleziona_scheda_add')], ...others.map((name) => [name, name] as const)]);
  render(
    items.length ? html`<ul class="list">${items.map(row)}</ul>` : nothing,
    element('loc-laundry-items')!,
  );
}

const row = (name: string, position: number) => html`
  <li>
    <strong class="push">${name}</strong>
    ${rowButton('🗑️', text('js_elimina_btn'), name, () => removeLocalLaundryItem(position))}
  </li>
`;

export async function addLocalLaundryItem() {
  const name = field(SELECT).value;
  if (!name) return;
  if (LOCAL_LAUNDRY_CONFIG.value.items.includes(name))
    return showCustomAlert(
      spoken(html`Questo capo è già presente in lista.`, html`This item is in the list already.`),
      text('js_attenzione'),
    );
  const adding = (items: string[]) => (items.includes(name) ? items : [...items, name]);
  await saveLocalLaundryConfig(adding, 'btn-add-local-laundry');
}

export async function removeLocalLaundryItem(position: number) {
  const name = LOCAL_LAUNDRY_CONFIG.value.items[position];
  if (name !== undefined) await saveLocalLaundryConfig((items) => without(items, name, position));
}

export async function saveLocalLaundryConfig(
  change: (items: string[]) => string[] = () => LOCAL_LAUNDRY_CONFIG.value.items,
  button?: string,
) {
  const store = openStore();
  if (!store) return;
  if (!linenLoaded.value)
    return showCustomAlert(text('js_attendi_caricamento'), text('js_caricamento_corso'), '⏳');
  await save({
    button,
    write: () => changeStoreLinen(store, change),
    failed: (error) =>
      showFailure(
        spoken('Errore di sincronizzazione con il server: ', 'The server could not be updated: '),
        error,
        spoken('Errore di Rete', 'Network Error'),
      ),
  });
}
