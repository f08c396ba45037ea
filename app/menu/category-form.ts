import { html } from 'lit-html';
import { element, emptyFields, field, show } from '../ground/page';
import { type Category, isSpecial } from '../ordering/menu';
import { spokenLabel } from '../shell/dictionary';
import { isMistypedPrice } from '../shell/mistyped';
import { amountField } from './dialog-parts';
import { warnOfFreeDishes } from './free-dish-warning';
import { saveMenuConfigToDB } from './saving';
import { stationChoices } from './stations';
import { typedAmount } from './typed-numbers';

const FORM = 'new-category-form';

/** The form for new categories. It is folded into one line until the user needs it. */
export const categoryForm = html`
  <form id=${FORM} class="menu-new" novalidate @submit=${addCategoriaMenu} @focusin=${() => foldForm(false)}>
    <input
      id="new-category-name"
      type="text"
      autocomplete="off"
      aria-label="Nome Categoria"
      data-english-aria-label="Name of the category"
      placeholder="Es. Primi Piatti"
      data-english-placeholder="E.g. First courses"
    />
    <label class="field">
      <span>${spokenLabel('Destinazione (KDS)', 'Station (KDS)')}</span>
      <select id="new-category-station" @change=${toggleCampiAyceNuovaCat}>
        ${stationChoices.map(([station, name]) => html`<option value=${station}>${name}</option>`)}
      </select>
    </label>
    <button type="submit" class="btn btn-icon" title="Aggiungi" data-english-title="Add"><span class="sign">➕</span></button>
    <div id="new-category-formula" class="notice hidden">
      <label class="switch">
        <span>♾️ ${spokenLabel('Attiva Formula All You Can Eat', 'All you can eat')}</span>
        <input id="new-category-ayce" type="checkbox" checked />
      </label>
      <label class="menu-amount">
        ${spokenLabel('Prezzo fisso a persona (€):', 'Price per person (€):')}
        ${amountField('new-category-price', ['Prezzo fisso a persona', 'Price per person'], ['18.00', '18.00'])}
      </label>
    </div>
    <label class="switch">
      <span>${spokenLabel('Abilita per Asporto / Delivery', 'Takeaway and delivery')}</span>
      <input id="new-category-takeaway" type="checkbox" checked />
    </label>
    <label class="switch">
      <span>${spokenLabel('Abilita tasto "Aggiungi" (Ordine dal Tavolo QR)', 'Guests can order it (QR code)')}</span>
      <input id="new-category-self-order" type="checkbox" checked />
    </label>
  </form>
`;

export const foldForm = (isFolded = true) => element(FORM)!.classList.toggle('is-folded', isFolded);

/** Shows the formula fields only for the stations "Speciale 1" and "Speciale 2": others cannot sell formulas. */
export function toggleCampiAyceNuovaCat() {
  show('new-category-formula', isSpecial(field('new-category-station').value));
}

export async function addCategoriaMenu() {
  const nome = field('new-category-name').value.trim();
  if (!nome) return;
  if (isMistypedPrice('new-category-price')) return;
  const partita = field('new-category-station').value as Category['partita'];
  const is_ayce = isSpecial(partita) && field('new-category-ayce').checked;
  const category: Category = {
    nome,
    partita,
    abilitato_asporto: field('new-category-takeaway').checked,
    abilitato_self_order: field('new-category-self-order').checked,
    is_ayce,
    prezzo_formula: is_ayce ? typedAmount(field('new-category-price').value) : 0,
    prodotti: [],
  };
  emptyFields(element(FORM)!, ['new-category-station', 'new-category-ayce']);
  field('new-category-name').focus();
  if (await saveMenuConfigToDB((menu) => [...menu, category])) warnOfFreeDishes(category);
}
