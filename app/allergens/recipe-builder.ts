import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Listed } from '../ground/group-list';
import { element, field, write } from '../ground/page';
import { label, spoken, spokenLabel } from '../shell/dictionary';
import { longList } from '../shell/long-list';
import { offeredSheets } from './catalogue';
import { ingredientsFor, isRawMaterial } from './recipe';
import type { AllergenSheet, SheetCategory } from './sheet-record';

/** Where the sheets are ticked that a dish or a menu is made of. */
export const recipeBuilder = (merge: () => void) => html`
  <details id="alg-recipe" class="fold hidden">
    <summary>🧮 ${label('opt_alg_componi')}</summary>
    <div class="stack">
      <p class="muted small">
        ${spokenLabel(
          'Seleziona Materie Prime o Piatti già creati per far calcolare al sistema gli allergeni e unire gli ingredienti in automatico.',
          'Choose Raw Ingredients or Dishes that exist already: the system works out the allergens and joins the ingredients.',
        )}
      </p>
      <input
        id="alg-recipe-search"
        type="search"
        autocomplete="off"
        placeholder="Cerca ingrediente..."
        data-english-placeholder="Search ingredient..."
        @input=${filterRecipeBuilder}
        @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.preventDefault()}
      />
      <div class="alg-recipe-rows">
        <div id="alg-recipe-list"></div>
        <div id="alg-recipe-list-end"></div>
      </div>
      <p id="alg-recipe-chosen" class="small"></p>
      <button type="button" class="btn btn-quiet" @click=${merge}>${label('opt_alg_unisci_calc')}</button>
    </div>
  </details>
`;

/** What is ticked, also where a search or a change of the catalogue has taken its row out of sight. */
let ticked = new Set<string>();

export function tickSheets(ids: Iterable<string>) {
  ticked = new Set(ids);
  showChosen();
  list.draw();
}

const offered = () => ingredientsFor(field('alg-category').value as SheetCategory, offeredSheets());

/** The ticked sheets as they stand in the catalogue, in the order of the list. */
export const tickedSheets = () => offered().filter(({ id }) => ticked.has(id));

/** Shows what may be ticked, and of that what the search asks for. */
export function filterRecipeBuilder() {
  const wanted = field('alg-recipe-search').value.trim().toLowerCase();
  list.show(
    offered().filter(({ nome }) => nome.toLowerCase().includes(wanted)),
    true,
  );
  showChosen();
}

function showChosen() {
  const names = tickedSheets().map(({ nome }) => nome);
  write('alg-recipe-chosen', names.length ? `✅ ${names.join(', ')}` : '');
}

export const closeRecipeBuilder = () => element('alg-recipe')!.removeAttribute('open');

const row = (sheet: Listed<AllergenSheet>) => html`
  <li>
    <label class="alg-tick">
      <input type="checkbox" .checked=${live(ticked.has(sheet.id))} @change=${() => turn(sheet.id)} />
      <span class="push">${isRawMaterial(sheet) ? '🧅' : '🍝'} ${sheet.nome}</span>
      <span class="muted small">${sheet.categoria}</span>
    </label>
  </li>
`;

const list = longList('alg-recipe-list', row, () =>
  spoken(
    'Nessun ingrediente trovato. Ricorda di creare prima le tue Materie Prime!',
    'No ingredient found. Remember to create your Raw Ingredients first!',
  ),
);

function turn(id: string) {
  if (!ticked.delete(id)) ticked.add(id);
  showChosen();
}
