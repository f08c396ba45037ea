import { html, nothing, render } from 'lit-html';
import { showManagementView } from '../../frame/screens';
import type { ManagementView } from '../../frame/subsystem';
import { without } from '../../ground/list-changes';
import { element, emptyFields, field, refill } from '../../ground/page';
import { readSoon } from '../../ground/reading';
import { may } from '../../ground/rights';
import { showCustomAlert, showCustomConfirm, showFailure } from '../../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../../shell/dictionary';
import { rowButton } from '../../shell/row-button';
import { save } from '../../shell/saving';
import { storeRecords } from '../../stores/store-record';
import { GLOBAL_LAUNDRY_CATALOG } from './catalogue';
import { changeCatalogue, type LinenCatalogue } from './catalogue-record';

const VIEW = 'admin-view-laundry-global';
const HUB = 'global-laundry-main-hub';

/** Here the head office sets the linen items and who washes them. */
export const linenCatalogueView: ManagementView = {
  id: VIEW,
  heading: html`🧺 ${label('opt_laundry_cat_glob_testo')}`,
  content: html`
    <p class="muted">
      ${spokenLabel(
        'Configura il database aziendale dei capi e le destinazioni di lavaggio.',
        'Set up the company list of items and where they are washed.',
      )}
    </p>
    <section class="card stack setting">
      <header>
        <h3>👑 ${label('opt_laundry_hub_testo')}</h3>
        <p class="muted small">
          ${spokenLabel(
            "Seleziona quale delle tue unità operative funge da lavanderia centrale per l'azienda.",
            "Choose which of your stores is the company's central laundry.",
          )}
        </p>
      </header>
      <select id=${HUB} data-i18n-label="opt_laundry_hub_testo" @change=${hubChosen}></select>
    </section>
    <section class="card stack setting">
      <header>
        <h3>🏭 ${label('opt_laundry_dest_testo')}</h3>
        <p class="muted small">
          ${spokenLabel(
            'Centri di lavaggio esterni a cui i locali possono spedire i capi.',
            'Outside laundries to which the stores can send their linen.',
          )}
        </p>
      </header>
      <div id="global-laundry-dest-list" class="toolbar"></div>
      <form class="toolbar" @submit=${addGlobalLaundryDest}>
        <input
          id="global-laundry-dest"
          type="text"
          autocomplete="off"
          placeholder="Es. Lavanderia Sole..."
          data-english-placeholder="E.g. Sun Laundry..."
          data-i18n-label="opt_laundry_dest_testo"
        />
        <button id="btn-add-laundry-dest" type="submit" class="btn"><span class="sign">➕</span> ${label('opt_btn_agg_testo')}</button>
      </form>
    </section>
    <section class="card stack setting">
      <h3>👕 ${label('opt_laundry_capi_testo')}</h3>
      <form class="toolbar" @submit=${addGlobalLaundryItem}>
        <input
          id="global-laundry-item"
          type="text"
          autocomplete="off"
          placeholder="Es. Lenzuolo Matrimoniale, Asciugamano..."
          data-english-placeholder="E.g. Bath Towel..."
          data-i18n-label="opt_laundry_capi_testo"
        />
        <button id="btn-add-laundry-item" type="submit" class="btn"><span class="sign">➕</span> ${label('opt_btn_agg_testo')}</button>
      </form>
      <div id="global-laundry-items"></div>
    </section>
  `,
  tile: {
    icon: '🧺',
    heading: label('opt_gest_laundry_testo'),
    hint: spokenLabel(
      'Catalogo globale capi e lavanderia centrale.',
      'Company list of linen, and the central laundry.',
    ),
    action: label('opt_btn_cat_laundry_testo'),
    open: openLaundryManagement,
  },
};

export async function openLaundryManagement() {
  if (!may('manageCatalogues')) return showCustomAlert(text('js_accesso_ris_sa'), text('js_accesso_negato'));
  showManagementView(VIEW);
  renderGlobalLaundryItems();
  const found = await readSoon(storeRecords()).catch(() => null);
  stores = found?.docs.map(({ id }) => id) ?? [];
  offerHubs();
}

let stores: string[] = [];

/** Also offers a central laundry whose store was deleted: all stores can still choose it until a user replaces it. */
function offerHubs() {
  const { main_hub } = GLOBAL_LAUNDRY_CATALOG;
  const names = [...new Set([...stores, main_hub])].filter(Boolean);
  refill(
    HUB,
    [['', text('js_sel_magazzino_centrale')], ...names.map((name) => [name, name] as const)],
    main_hub,
  );
}

/** Shows the central laundry, the outside laundries and the linen items. */
export function renderGlobalLaundryItems() {
  const { items, destinations } = GLOBAL_LAUNDRY_CATALOG;
  offerHubs();
  render(destinations.map(chip), element('global-laundry-dest-list')!);
  render(
    items.length ? html`<ul class="list">${items.map(row)}</ul>` : nothing,
    element('global-laundry-items')!,
  );
}

const chip = (name: string, position: number) => html`
  <button
    type="button"
    class="btn btn-quiet"
    aria-label="${text('js_elimina_btn')}: ${name}"
    @click=${() => removeGlobalLaundryDest(position)}
  >${name} <span aria-hidden="true">×</span></button>
`;

const row = (name: string, position: number) => html`
  <li>
    <strong class="push">${name}</strong>
    ${rowButton('🗑️', text('js_elimina_btn'), name, () => removeGlobalLaundryItem(position))}
  </li>
`;

type List = 'items' | 'destinations';

export function addGlobalLaundryItem() {
  return add('items', 'global-laundry-item', 'btn-add-laundry-item');
}

export function addGlobalLaundryDest() {
  return add('destinations', 'global-laundry-dest', 'btn-add-laundry-dest');
}

async function add(list: List, input: string, button: string) {
  const name = field(input).value.trim();
  if (!name) return;
  const adding = (catalogue: LinenCatalogue) => ({ ...catalogue, [list]: [...catalogue[list], name] });
  await saveGlobalLaundryCatalog(adding, button, emptyFields);
}

export const removeGlobalLaundryItem = (position: number) =>
  remove('items', position, text('js_elimina_prod'));
export const removeGlobalLaundryDest = (position: number) =>
  remove('destinations', position, text('js_conferma_eliminazione_titolo'));

/** Removes an entry after the user confirms, even if a colleague has moved the entry meanwhile. */
async function remove(list: List, position: number, question: string) {
  const name = GLOBAL_LAUNDRY_CATALOG[list][position];
  if (name === undefined) return;
  if (!(await showCustomConfirm(html`${question}<br /><b>${name}</b>`, text('js_conferma'), '🗑️'))) return;
  await saveGlobalLaundryCatalog((catalogue) => ({
    ...catalogue,
    [list]: without(catalogue[list], name, position),
  }));
}

async function hubChosen() {
  const main_hub = field(HUB).value;
  if (!(await saveGlobalLaundryCatalog((catalogue) => ({ ...catalogue, main_hub }))))
    field(HUB).value = GLOBAL_LAUNDRY_CATALOG.main_hub;
}

/** Saves a change, and briefly highlights the field for the central laundry once the server has it. */
export async function saveGlobalLaundryCatalog(
  change: (catalogue: LinenCatalogue) => LinenCatalogue = () => GLOBAL_LAUNDRY_CATALOG,
  button?: string,
  empty?: (form: HTMLFormElement) => void,
) {
  const saved = await save({
    button,
    empty,
    write: () => changeCatalogue(change),
    failed: (error) => showFailure(spoken('Errore di rete: ', 'Network error: '), error, text('js_errore')),
  });
  if (!saved) return false;
  element(HUB)!.classList.add('just-saved');
  setTimeout(() => element(HUB)!.classList.remove('just-saved'), 1000);
  return true;
}
