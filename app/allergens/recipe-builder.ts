import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { element, field, write } from '../ground/page';
import type { Listed } from '../ground/reading';
import { holds } from '../ground/search';
import { showCustomAlert } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { longList } from '../shell/long-list';
import { offeredSheets, sheets } from './catalogue';
import { entryOf, tick, tickedIn } from './declaration-boxes';
import { EU_ALLERGENS } from './eu-allergens';
import { ingredientsFor, isRawMaterial, mergeSheets, tracesIn } from './recipe';
import type { AllergenSheet, Component, SheetCategory } from './sheet-record';

/** The checkboxes for the ingredients of a dish or a menu. */
export const recipeBuilder = html`
  <details id="alg-recipe" class="fold hidden">
    <summary>🧮 ${label('opt_alg_componi')}</summary>
    <div class="stack">
      <p class="muted small">
        ${spokenLabel(
          'Seleziona Materie Prime o Piatti già creati per far calcolare al sistema gli allergeni e unire gli ingredienti in automatico.',
          'Choose existing Raw Ingredients or Dishes: the system works out the allergens and combines the ingredients.',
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
      <button type="button" class="btn btn-quiet" @click=${applyRecipeComposition}>${label('opt_alg_unisci_calc')}</button>
    </div>
  </details>
`;

/** IDs of the ticked ingredients, even if a search hides them or they were withdrawn. */
let ticked = new Set<string>();

/** The ingredients of the saved recipe. They stay available even if withdrawn: otherwise, saving would remove them. */
let savedComponents: readonly Component[] = [];

export function tickRecipe(components: readonly Component[] = []) {
  ticked = new Set(components.map(({ id }) => id));
  savedComponents = components;
  showChosen();
  list.draw();
}

const isSavedComponent = (id: string) => savedComponents.some((component) => component.id === id);

function availableSheets() {
  const category = field('alg-category').value as SheetCategory;
  const fitting = new Set(ingredientsFor(category, offeredSheets()));
  return sheets.records.filter((sheet) => fitting.has(sheet) || isSavedComponent(sheet.id));
}

/** Saved ingredients whose allergen sheet was not found, for example because it has not loaded yet. */
const withoutSheet = () =>
  savedComponents.filter(({ id }) => !sheets.records.some((sheet) => sheet.id === id));

/**
 * The sheets of the ticked ingredients, sorted by name. Leaves out those that are no longer available for this recipe.
 */
const tickedSheets = () => availableSheets().filter(({ id }) => ticked.has(id));

/**
 * Names of chosen ingredients whose allergens cannot be added to the form, for example because their sheet is missing.
 */
function unmergedNames() {
  const chosen = new Set(tickedSheets().map(({ id }) => id));
  const gone = sheets.records.filter(({ id }) => ticked.has(id) && !chosen.has(id));
  return [...gone, ...withoutSheet()].map(({ nome }) => nome);
}

/**
 * The ingredients to save with the recipe: the ticked ones that are still available, and saved ones without a sheet.
 */
export const tickedComponents = (): Component[] => [
  ...tickedSheets().map(({ id, nome, categoria }) => ({ id, nome, categoria: categoria ?? '' })),
  ...withoutSheet(),
];

/** Shows the available ingredients that match the search. */
export function filterRecipeBuilder() {
  const wanted = field('alg-recipe-search').value.trim();
  list.show(
    availableSheets().filter(({ nome }) => holds(nome, wanted)),
    true,
  );
  showChosen();
}

function showChosen() {
  const names = tickedComponents().map(({ nome }) => nome);
  write('alg-recipe-chosen', names.length ? `✅ ${names.join(', ')}` : '');
}

const row = (sheet: Listed<AllergenSheet>) => html`
  <li>
    <label class="alg-tick">
      <input type="checkbox" .checked=${live(ticked.has(sheet.id))} @change=${() => toggle(sheet.id)} />
      <span class="push">${isRawMaterial(sheet) ? '🧅' : '🍝'} ${sheet.nome}${sheet.deleted ? ` (🚫 ${text('js_ritirata')})` : ''}</span>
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

function toggle(id: string) {
  if (!ticked.delete(id)) ticked.add(id);
  showChosen();
}

/** Fills the form with the data of the ticked ingredients, and warns if allergens may be missing. */
export function applyRecipeComposition() {
  const parts = tickedSheets();
  if (!parts.length)
    return showCustomAlert(
      spoken(
        html`Seleziona almeno un ingrediente dalla lista per avviare il calcolo.`,
        html`Choose at least one ingredient from the list to start.`,
      ),
      spoken('Nessun Ingrediente', 'No Ingredient'),
    );
  const { ingredienti, tracce, allergens, stati, unknown } = mergeSheets(parts);
  const before = declared();
  field('alg-ingredients').value = ingredienti;
  field('alg-traces').value = tracce;
  tick('alg-eu-allergens', allergens);
  tick('alg-processing', stati);
  element('alg-recipe')!.removeAttribute('open');
  const now = declared();
  const removed = before.filter((words) => !now.includes(words));
  const unchecked = [...unknown, ...unmergedNames()];
  if (unchecked.length + removed.length) return warnOfAllergens(unchecked, removed);
  return showCustomAlert(
    spoken(
      html`✅ Ricetta combinata, allergeni calcolati e stati di lavorazione ereditati con successo!`,
      html`✅ Recipe combined: allergens and processing filled in!`,
    ),
    spoken('Calcolo Automatico Eseguito', 'Calculation Done'),
  );
}

/** All allergens, traces and processing notes in the form, including those that the user has added. */
const declared = () => [
  ...EU_ALLERGENS.filter(({ id }) => tickedIn('alg-eu-allergens').includes(id)).map(entryOf),
  ...tracesIn(field('alg-traces').value).map(
    (trace) => `${spoken('tracce di', 'traces of')} ${trace.toLowerCase()}`,
  ),
  ...tickedIn('alg-processing'),
];

const warnOfAllergens = (names: string[], removed: string[]) =>
  showCustomAlert(
    html`
      ${spoken('Ricetta combinata.', 'Recipe combined.')}
      ${
        names.length
          ? spoken(
              html`<p>Mancano gli allergeni di queste schede, che sono solo un file, hanno parole che nessuno riconosce o non si possono più scegliere: <b>${names.join(', ')}</b>. Controllale e spunta a mano i loro allergeni.</p>`,
              html`<p>The allergens of these sheets are missing, because they are only a file, use words not recognised here, or can no longer be chosen: <b>${names.join(', ')}</b>. Check them and tick their allergens yourself.</p>`,
            )
          : nothing
      }
      ${
        removed.length
          ? spoken(
              html`<p>C’erano prima, ma nessun ingrediente scelto li dichiara: <b>${removed.join(', ')}</b>. Rimettili se valgono ancora.</p>`,
              html`<p>These were there before, but no chosen ingredient declares them: <b>${removed.join(', ')}</b>. Put them back if they still apply.</p>`,
            )
          : nothing
      }
    `,
    spoken('Allergeni da controllare', 'Allergens to Check'),
  );
