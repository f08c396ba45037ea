import { html } from 'lit-html';
import { element, field } from '../ground/page';
import type { Category } from '../ordering/menu';
import { spoken } from '../shell/dictionary';
import { isMistypedPrice } from '../shell/mistyped';
import { forgetUnsaved } from '../shell/unsaved';
import { categoryAt, withCategory } from './changes';
import { warnOfFreeDishes } from './free-dish-warning';
import { CONFIG_MENU } from './menu-record';
import { saveAndTell } from './saving';
import { amountText, typedAmount } from './typed-numbers';

/**
 * The form that turns a category into an all-you-can-eat formula, with a price per person. Only for the stations
 * "Speciale 1" and "Speciale 2".
 */
export const formulaBanner = ({ partita, is_ayce, prezzo_formula = 0 }: Category, position: number) => html`
  <form class="notice stack" novalidate @submit=${() => salvaConfigAyceCategoria(position)}>
    <label class="switch">
      <span>♾️ Formula All You Can Eat (${partita === 'speciale_1' ? 'Speciale 1' : 'Speciale 2'})</span>
      <input id="formula-on" type="checkbox" .checked=${is_ayce === true} />
    </label>
    <p class="small">
      ${spoken(
        html`Separa qui sotto <b>🍽️ Food</b> (KDS Speciale, 1 a giro) e <b>🍹 Bibite</b> (KDS Bar, 1 inclusa solo 1° giro).`,
        html`Below, keep apart <b>🍽️ food</b> (its own station, one in each round) and <b>🍹 drinks</b> (the bar, one in the first round).`,
      )}
    </p>
    <div class="toolbar">
      <label class="menu-amount push">
        <span>${spoken('Prezzo Base €', 'Price €')}</span>
        <input id="formula-price" type="text" inputmode="decimal" autocomplete="off" .value=${amountText(prezzo_formula)} />
      </label>
      <button type="submit" class="btn">💾 ${spoken('Salva', 'Save')}</button>
    </div>
  </form>
`;

export async function salvaConfigAyceCategoria(position: number) {
  const pressed = categoryAt(CONFIG_MENU.value, position);
  if (!pressed) return;
  if (isMistypedPrice('formula-price')) return;
  const formula = {
    is_ayce: field('formula-on').checked,
    prezzo_formula: typedAmount(field('formula-price').value),
  };
  field('formula-price').value = String(formula.prezzo_formula);
  const isSaved = await saveAndTell(
    (menu) => withCategory(menu, pressed, () => formula),
    spoken(html`Impostazioni Formula All You Can Eat salvate!`, html`The all you can eat menu is saved.`),
    spoken('Formula Aggiornata', 'Set Menu Saved'),
    '⭐',
  );
  const category = pressed.menu[position]!;
  if (isSaved) warnOfFreeDishes({ ...category, ...formula }, category);
  if (isSaved) forgetUnsaved(element('formula-price'));
}
