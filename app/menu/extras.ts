import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isRawMaterial } from '../allergens/recipe';
import { storeNow } from '../ground/clock';
import { element, emptyFields, field, write } from '../ground/page';
import { isVariant, VARIANT } from '../ordering/lines';
import type { Extra } from '../ordering/order';
import { showCustomAlert } from '../shell/dialogs';
import { spoken, spokenLabel } from '../shell/dictionary';
import { isMistypedPrice } from '../shell/mistyped';
import { euro } from '../shell/prices';
import { rowButton } from '../shell/row-button';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { catalogueChoice, nameOf } from './catalogue-choice';
import { categoryAt, mergedExtras, type PressedCategory, withCategory } from './changes';
import { amountField } from './dialog-parts';
import { CONFIG_MENU } from './menu-record';
import { saveAndTell } from './saving';
import { typedAmount } from './typed-numbers';

const DIALOG = 'modal-gestione-extra-categoria';

const choice = catalogueChoice('extra-sheet', ['Ingrediente Extra', 'Extra ingredient'], () => ({
  loading: spoken('-- Caricamento catalogo... --', '-- Loading... --'),
  none: spoken('(Nessun ingrediente nel catalogo)', '(The catalogue is empty)'),
  noneOfThese: spoken('(Nessuna Materia Prima trovata)', '(The catalogue has no raw ingredients)'),
  first: spoken('-- Seleziona Materia Prima --', '-- Raw ingredient --'),
  offers: isRawMaterial,
  option: (sheet) => `🧅 ${nameOf(sheet)}`,
}));

/** Extras for all dishes of a category: raw materials, and variants such as the dough. */
export const extrasDialog: Sheet = {
  id: DIALOG,
  heading: html`➕ ${spokenLabel('Extra Categoria:', 'Extras:')} <span id="extras-category"></span>`,
  close: chiudiModaleExtraCategoria,
  content: html`
    <form class="card stack" novalidate @submit=${aggiungiNuovoExtra}>
      <h3>${spokenLabel('Importa Ingrediente Extra dal Catalogo', 'An ingredient from the catalogue')}</h3>
      ${choice.fields}
      <div class="menu-add">
        ${amountField('extra-price', ['Prezzo', 'Price'], ['€ Prezzo', '€ Price'])}
        <button type="submit" class="btn btn-icon" title="Aggiungi" data-english-title="Add"><span class="sign">➕</span></button>
      </div>
    </form>
    <form class="card stack" novalidate @submit=${aggiungiVarianteImpasto}>
      <h3>🍕 ${spokenLabel('Crea Variante Impasto o Cottura (Slegata dal magazzino)', 'Dough or cooking option (not from stock)')}</h3>
      <input
        id="variant-name"
        type="text"
        autocomplete="off"
        aria-label="Nome"
        data-english-aria-label="Name"
        placeholder="es. Kamut, Integrale, Ben cotta..."
        data-english-placeholder="e.g. wholemeal, well done..."
      />
      <div class="menu-add">
        ${amountField('variant-price', ['Prezzo', 'Price'], ['Prezzo €', 'Price €'])}
        <button type="submit" class="btn"><span class="sign">➕</span> ${spokenLabel('Crea', 'Create')}</button>
      </div>
    </form>
    <div id="extras-list"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${chiudiModaleExtraCategoria}>
        ${spokenLabel('Annulla', 'Cancel')}
      </button>
      <button type="button" class="btn" @click=${salvaExtraCategoria}>💾 ${spokenLabel('Salva Extra', 'Save extras')}</button>
    </div>
  `,
};

export const extras = {
  /** The extras while the user edits them. Saving writes them to the menu. */
  extraCategoriaTemp: [] as Extra[],
};

export let extended: PressedCategory | undefined;
let opened: Extra[] = [];

export function apriGestioneExtraCategoria(position: number) {
  const category = CONFIG_MENU.value[position];
  if (!category) return;
  extended = categoryAt(CONFIG_MENU.value, position);
  opened = category.extra ?? [];
  extras.extraCategoriaTemp = structuredClone(opened);
  write('extras-category', category.nome);
  emptyFields(element(DIALOG)!);
  disegnaListaExtraCategoria();
  openSheet(DIALOG);
  choice.open();
}

export function disegnaListaExtraCategoria() {
  const row = (extra: Extra, position: number) => {
    const { id_catalogo, nome, prezzo } = extra;
    return html`
      <li class=${isVariant(extra) ? 'menu-variant' : ''}>
        <div class="menu-dish push">
          <strong>${isVariant(extra) ? '🍕' : '🧅'} ${nome}</strong>
          <small class="muted">${isVariant(extra) ? spoken('Variante Libera', 'Variant') : `${spoken('Rif DB:', 'Catalogue:')} ${id_catalogo}`}</small>
        </div>
        <b>+ ${euro(prezzo)}</b>
        ${rowButton('🗑️', spoken('Rimuovi', 'Remove'), nome, () => rimuoviExtraDallaLista(position))}
      </li>
    `;
  };
  const list = extras.extraCategoriaTemp;
  render(
    list.length
      ? html`<ul class="list">${repeat(list, ({ id_catalogo }) => id_catalogo, row)}</ul>`
      : html`<p class="empty">${spoken('Nessun extra configurato per questa categoria.', 'This category has no extras yet.')}</p>`,
    element('extras-list')!,
  );
}

function add(extra: Extra) {
  extras.extraCategoriaTemp = [...extras.extraCategoriaTemp, extra];
  disegnaListaExtraCategoria();
}

export async function aggiungiNuovoExtra() {
  const sheet = choice.chosen();
  if (!sheet)
    return showCustomAlert(
      spoken(html`Seleziona un ingrediente dal catalogo.`, html`Choose an ingredient from the catalogue.`),
      spoken('Dati Mancanti', 'Missing Data'),
    );
  if (extras.extraCategoriaTemp.some(({ id_catalogo }) => id_catalogo === sheet.id))
    return showCustomAlert(
      spoken(
        html`Questo ingrediente è già presente nella lista degli extra.`,
        html`This ingredient is on the list already.`,
      ),
      spoken('Attenzione', 'Attention'),
    );
  if (isMistypedPrice('extra-price')) return;
  add({ id_catalogo: sheet.id, nome: nameOf(sheet), prezzo: typedAmount(field('extra-price').value) });
  emptyFields(field('extra-price').form!);
  choice.draw();
}

/** The ID of a variant contains the time. Variants added in the same millisecond still need different IDs. */
function newVariantId() {
  const taken = new Set(extras.extraCategoriaTemp.map(({ id_catalogo }) => id_catalogo));
  let now = +storeNow();
  while (taken.has(`${VARIANT}${now}`)) now++;
  return `${VARIANT}${now}`;
}

export async function aggiungiVarianteImpasto() {
  const nome = field('variant-name').value.trim();
  if (!nome)
    return showCustomAlert(
      spoken(html`Inserisci il nome della variante.`, html`Enter the name of the variant.`),
      spoken('Dati Mancanti', 'Missing Data'),
    );
  const isTaken = (extra: Extra) => extra.nome.toLowerCase() === nome.toLowerCase();
  if (extras.extraCategoriaTemp.some(isTaken))
    return showCustomAlert(
      spoken(html`Questa variante è già presente.`, html`This name is on the list already.`),
      spoken('Attenzione', 'Attention'),
    );
  if (isMistypedPrice('variant-price')) return;
  add({ id_catalogo: newVariantId(), nome, prezzo: typedAmount(field('variant-price').value) });
  emptyFields(field('variant-name').form!);
}

export function rimuoviExtraDallaLista(position: number) {
  extras.extraCategoriaTemp = extras.extraCategoriaTemp.toSpliced(position, 1);
  disegnaListaExtraCategoria();
}

const isExtraBegun = () => Boolean(choice.chosen() || field('extra-price').value.trim());
const isVariantBegun = () =>
  Boolean(field('variant-name').value.trim() || field('variant-price').value.trim());

export async function salvaExtraCategoria() {
  const pressed = extended;
  if (!pressed) return;
  // Users often forget to add the last extra that they have entered.
  if (isExtraBegun()) await aggiungiNuovoExtra();
  if (isVariantBegun()) await aggiungiVarianteImpasto();
  if (isExtraBegun() || isVariantBegun()) return;
  const [before, edited] = [opened, extras.extraCategoriaTemp];
  chiudiModaleExtraCategoria();
  await saveAndTell(
    (menu) =>
      withCategory(menu, pressed, ({ extra = [] }) => ({ extra: mergedExtras(extra, before, edited) })),
    spoken(html`Extra a pagamento aggiornati con successo!`, html`The extras have been saved.`),
    spoken('Salvataggio', 'Saved'),
    '✅',
  );
}

export function chiudiModaleExtraCategoria() {
  dismiss(DIALOG);
}
