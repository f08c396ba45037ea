import { html, render } from 'lit-html';
import { readSheetToChange } from '../allergens/sheet-record';
import { field, write } from '../ground/page';
import { ingredientsOf } from '../ordering/ingredients';
import { spoken, spokenLabel } from '../shell/dictionary';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { dishAt, type PressedDish, withDish } from './changes';
import { CONFIG_MENU } from './menu-record';
import { saveAndTell } from './saving';

const DIALOG = 'modal-gestione-ricetta';

/** The dialog in which the user marks ingredients that cannot be left out of a dish. */
export const recipeDialog: Sheet = {
  id: DIALOG,
  heading: html`📋 ${spokenLabel('Ricetta:', 'Recipe:')} <span id="recipe-dish"></span>`,
  close: chiudiModaleGestioneRicetta,
  content: html`
    <div id="recipe-ingredients" class="stack"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${chiudiModaleGestioneRicetta}>
        ${spokenLabel('Annulla', 'Cancel')}
      </button>
      <button id="btn-save-recipe" type="button" class="btn" @click=${salvaIngredientiEssenziali}>
        💾 ${spokenLabel('Salva Impostazioni', 'Save')}
      </button>
    </div>
  `,
};

export const recipe = {
  ingredientiRicettaTemp: [] as { nome: string; essenziale: boolean }[],
};

export let protectedDish: PressedDish | undefined;

const showMessage = (message: string) =>
  render(html`<p class="empty">${message}</p>`, field('recipe-ingredients'));

export async function apriGestioneRicettaMenu(category: number, position: number) {
  const dish = CONFIG_MENU.value[category]?.prodotti[position];
  const pressed = dishAt(CONFIG_MENU.value, category, position);
  if (!dish || !pressed) return;
  protectedDish = pressed;
  recipe.ingredientiRicettaTemp = [];
  write('recipe-dish', dish.nome);
  showMessage(spoken('Estrazione ricetta dal catalogo in corso...', 'Reading the recipe...'));
  // Saving before the recipe is read would clear the dish's essential ingredients.
  field<HTMLButtonElement>('btn-save-recipe').disabled = true;
  openSheet(DIALOG);
  try {
    const sheet = await readSheetToChange(dish.id_catalogo);
    if (protectedDish !== pressed) return;
    recipe.ingredientiRicettaTemp = ingredientsOf(sheet ?? {}).map((nome) => ({
      nome,
      essenziale: dish.ingredienti_essenziali?.includes(nome) ?? false,
    }));
    field<HTMLButtonElement>('btn-save-recipe').disabled = false;
    disegnaListaRicettaEssenziali();
  } catch (error) {
    console.warn('Errore lettura ricetta:', error);
    if (protectedDish === pressed)
      showMessage(spoken('Errore di caricamento DB', 'The catalogue could not be read'));
  }
}

export function disegnaListaRicettaEssenziali() {
  const ingredients = recipe.ingredientiRicettaTemp;
  if (!ingredients.length)
    return showMessage(
      spoken(
        'Nessun ingrediente estraibile trovato nel catalogo per questo prodotto.',
        'The catalogue lists no ingredients for this dish.',
      ),
    );
  render(
    html`
      <p class="muted small">
        ${spoken(
          'Segna in 🔴 ROSSO gli ingredienti "strutturali" (es. Farina, Acqua). Non potranno essere rimossi dai camerieri in fase di ordinazione.',
          'Mark in 🔴 RED what the dish cannot do without (e.g. flour, water). Nobody can then leave it out of an order.',
        )}
      </p>
      <ul class="list">
        ${ingredients.map(
          ({ nome, essenziale }, position) => html`
            <li class=${essenziale ? 'menu-essential' : ''}>
              <strong class="push">${nome}</strong>
              <button type="button" class="btn btn-quiet" aria-pressed=${essenziale} @click=${() => toggleIngredienteEssenziale(position)}>
                ${essenziale ? spoken('🔴 Essenziale (Bloccato)', '🔴 Essential (kept)') : spoken('🟢 Modificabile', '🟢 Can be left out')}
              </button>
            </li>
          `,
        )}
      </ul>
    `,
    field('recipe-ingredients'),
  );
}

export function toggleIngredienteEssenziale(position: number) {
  const ingredient = recipe.ingredientiRicettaTemp[position];
  if (!ingredient) return;
  ingredient.essenziale = !ingredient.essenziale;
  disegnaListaRicettaEssenziali();
}

export function chiudiModaleGestioneRicetta() {
  dismiss(DIALOG);
}

export async function salvaIngredientiEssenziali() {
  const pressed = protectedDish;
  if (!pressed || field<HTMLButtonElement>('btn-save-recipe').disabled) return;
  const ingredienti_essenziali = recipe.ingredientiRicettaTemp
    .filter(({ essenziale }) => essenziale)
    .map(({ nome }) => nome);
  chiudiModaleGestioneRicetta();
  await saveAndTell(
    (menu) => withDish(menu, pressed, () => ({ ingredienti_essenziali })),
    spoken(html`Ricetta protetta aggiornata con successo!`, html`The essential ingredients are saved.`),
    spoken('Salvataggio', 'Saved'),
    '🔒',
  );
}
