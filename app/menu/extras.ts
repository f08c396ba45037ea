import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isRawMaterial } from '../allergens/recipe';
import { element, field, write } from '../ground/page';
import type { Extra } from '../ordering/order';
import { showCustomAlert } from '../shell/dialogs';
import { rowButton } from '../shell/row-button';
import { openSheet, type Sheet } from '../shell/sheets';
import { catalogueChoice, nameOf } from './catalogue-choice';
import { categoryAt, mergedExtras, type PressedCategory, withCategory } from './changes';
import { CONFIG_MENU } from './menu-record';
import { amountField, dismiss } from './pieces';
import { saveAndTell } from './saving';
import { typedAmount } from './typed';

const DIALOG = 'modal-gestione-extra-categoria';

/** By this every reader tells a variant, which has no sheet, from a raw material. */
const VARIANT = 'custom_';

const choice = catalogueChoice('extra-sheet', 'Ingrediente Extra', {
  loading: '-- Caricamento catalogo... --',
  none: '(Nessun ingrediente nel catalogo)',
  noneOfThese: '(Nessuna Materia Prima trovata)',
  first: '-- Seleziona Materia Prima --',
  offers: isRawMaterial,
  option: (sheet) => `🧅 ${nameOf(sheet)}`,
});

/** What every dish of a category may have for a surcharge: raw materials, and ways to make it. */
export const extrasDialog: Sheet = {
  id: DIALOG,
  heading: html`➕ Extra Categoria: <span id="extras-category"></span>`,
  close: chiudiModaleExtraCategoria,
  content: html`
    <form class="card stack" novalidate @submit=${aggiungiNuovoExtra}>
      <h3>Importa Ingrediente Extra dal Catalogo</h3>
      ${choice.fields}
      <div class="menu-add">
        ${amountField('extra-price', 'Prezzo', '€ Prezzo')}
        <button type="submit" class="btn btn-icon" title="Aggiungi"><span class="sign">➕</span></button>
      </div>
    </form>
    <form class="card stack" novalidate @submit=${aggiungiVarianteImpasto}>
      <h3>🍕 Crea Variante Impasto o Cottura (Slegata dal magazzino)</h3>
      <input id="variant-name" type="text" autocomplete="off" aria-label="Nome" placeholder="es. Kamut, Integrale, Ben cotta..." />
      <div class="menu-add">
        ${amountField('variant-price', 'Prezzo', 'Prezzo €')}
        <button type="submit" class="btn"><span class="sign">➕</span> Crea</button>
      </div>
    </form>
    <div id="extras-list"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${chiudiModaleExtraCategoria}>Annulla</button>
      <button type="button" class="btn" @click=${salvaExtraCategoria}>💾 Salva Extra</button>
    </div>
  `,
};

export const extras = {
  /** The list as somebody edits it. The menu gets it when it is saved. */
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
  for (const id of ['extra-price', 'variant-name', 'variant-price']) field(id).value = '';
  disegnaListaExtraCategoria();
  openSheet(DIALOG);
  choice.open();
}

export function disegnaListaExtraCategoria() {
  const row = ({ id_catalogo, nome, prezzo }: Extra, position: number) => {
    const isVariant = id_catalogo.startsWith(VARIANT);
    return html`
      <li class=${isVariant ? 'menu-variant' : ''}>
        <div class="menu-dish push">
          <strong>${isVariant ? '🍕' : '🧅'} ${nome}</strong>
          <small class="muted">${isVariant ? 'Variante Libera' : `Rif DB: ${id_catalogo}`}</small>
        </div>
        <b>+ € ${prezzo.toFixed(2)}</b>
        ${rowButton('🗑️', 'Rimuovi', nome, () => rimuoviExtraDallaLista(position))}
      </li>
    `;
  };
  const list = extras.extraCategoriaTemp;
  render(
    list.length
      ? html`<ul class="list">${repeat(list, ({ id_catalogo }) => id_catalogo, row)}</ul>`
      : html`<p class="empty">Nessun extra configurato per questa categoria.</p>`,
    element('extras-list')!,
  );
}

function add(extra: Extra) {
  extras.extraCategoriaTemp = [...extras.extraCategoriaTemp, extra];
  disegnaListaExtraCategoria();
}

export async function aggiungiNuovoExtra() {
  const sheet = choice.chosen();
  if (!sheet) return showCustomAlert(html`Seleziona un ingrediente dal catalogo.`, 'Dati Mancanti');
  if (extras.extraCategoriaTemp.some(({ id_catalogo }) => id_catalogo === sheet.id))
    return showCustomAlert(html`Questo ingrediente è già presente nella lista degli extra.`, 'Attenzione');
  add({ id_catalogo: sheet.id, nome: nameOf(sheet), prezzo: typedAmount(field('extra-price').value) });
  choice.clear();
  field('extra-price').value = '';
}

/** Two that are added in the same moment must not be one. */
function newVariant() {
  const taken = new Set(extras.extraCategoriaTemp.map(({ id_catalogo }) => id_catalogo));
  let now = Date.now();
  while (taken.has(`${VARIANT}${now}`)) now++;
  return `${VARIANT}${now}`;
}

export async function aggiungiVarianteImpasto() {
  const nome = field('variant-name').value.trim();
  if (!nome) return showCustomAlert(html`Inserisci il nome della variante.`, 'Dati Mancanti');
  const isTaken = (extra: Extra) => extra.nome.toLowerCase() === nome.toLowerCase();
  if (extras.extraCategoriaTemp.some(isTaken))
    return showCustomAlert(html`Questa variante è già presente.`, 'Attenzione');
  add({ id_catalogo: newVariant(), nome, prezzo: typedAmount(field('variant-price').value) });
  field('variant-name').value = '';
  field('variant-price').value = '';
}

export function rimuoviExtraDallaLista(position: number) {
  extras.extraCategoriaTemp = extras.extraCategoriaTemp.toSpliced(position, 1);
  disegnaListaExtraCategoria();
}

export async function salvaExtraCategoria() {
  const pressed = extended;
  if (!pressed) return;
  const [before, edited] = [opened, extras.extraCategoriaTemp];
  chiudiModaleExtraCategoria();
  await saveAndTell(
    (menu) =>
      withCategory(menu, pressed, ({ extra = [] }) => ({ extra: mergedExtras(extra, before, edited) })),
    'Extra a pagamento aggiornati con successo!',
    'Salvataggio',
    '✅',
  );
}

export function chiudiModaleExtraCategoria() {
  dismiss(DIALOG);
}
