import { html } from 'lit-html';
import { categoryIcon } from '../allergens/sheet-texts';
import { field, show } from '../ground/page';
import { type Dish, isSpecial } from '../ordering/menu';
import { showCustomAlert } from '../shell/dialogs';
import { spoken, spokenLabel } from '../shell/dictionary';
import { isMistypedPrice } from '../shell/mistyped';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { catalogueChoice, nameOf } from './catalogue-choice';
import { type PressedCategory, placeOf, withNewDish } from './changes';
import { amountField, formButtons } from './dialog-parts';
import { CONFIG_MENU } from './menu-record';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';
import { typedAmount } from './typed-numbers';

const DIALOG = 'modal-import-catalogo';

const choice = catalogueChoice('import-sheet', ['Prodotto dal Catalogo', 'Dish from the catalogue'], () => ({
  loading: spoken('-- Caricamento in corso... --', '-- Loading... --'),
  none: spoken('(Nessun prodotto trovato nel Catalogo Globale)', '(The catalogue is empty)'),
  first: spoken('-- Seleziona un prodotto --', '-- Choose a dish --'),
  offers: () => true,
  option: (sheet) => `${categoryIcon(sheet.categoria)} ${nameOf(sheet)} (${sheet.categoria || 'Varie'})`,
}));

/** The dialog in which the user adds a dish from the catalogue to the chosen category. */
export const importDialog: Sheet = {
  id: DIALOG,
  heading: html`📥 ${spokenLabel('Importa nel Menu', 'Import into the menu')}`,
  close: () => dismiss(DIALOG),
  content: html`
    <p class="muted small">
      ${spokenLabel(
        'Scegli un piatto dal Catalogo Globale e impostagli il prezzo di vendita per la cassa.',
        'Choose a dish from the catalogue and set its price.',
      )}
    </p>
    <form class="stack" novalidate @submit=${salvaProdottoImportato}>
      <div class="field">
        <span>${spokenLabel('Prodotto dal Catalogo:', 'Dish from the catalogue:')}</span>
        ${choice.fields}
      </div>
      <label class="field">
        <span>${spokenLabel('Prezzo di Vendita al pubblico (€):', 'Price (€):')}</span>
        ${amountField('import-price', ['Prezzo di Vendita al pubblico (€)', 'Price (€)'], ['Es. 12.50', 'E.g. 12.50'])}
      </label>
      <label id="import-section-box" class="field hidden">
        <span>${spokenLabel('Sezione nella Formula Special', 'Its place in the set menu')}</span>
        <select id="import-section">
          <option
            value="food"
            label="🍽️ Food (Piatto — KDS Speciale)"
            data-english-label="🍽️ Food (its own station)"
          ></option>
          <option
            value="bibita"
            label="🍹 Bibita (Inclusa 1° giro — KDS Bar)"
            data-english-label="🍹 Drink (included in round 1, from the bar)"
          ></option>
        </select>
      </label>
      <p class="muted small">
        ${spokenLabel(
          'Nota: Se lasci vuoto o 0, il prezzo non verrà mostrato nel preconto.',
          'Note: if empty or 0, the price is not shown on the bill.',
        )}
      </p>
      ${formButtons(DIALOG, html`<span class="sign">➕</span> ${spokenLabel('Aggiungi al Menu', 'Add to the menu')}`)}
    </form>
  `,
};

/** The category that gets the dish. A colleague may move or delete it meanwhile. */
let targetCategory: PressedCategory | undefined;

export function apriImportazioneProdotto() {
  const category = CONFIG_MENU.value[selection.position ?? -1];
  if (!category) return;
  targetCategory = selection.category;
  field('import-price').value = '';
  field('import-section').value = 'food';
  show('import-section-box', isSpecial(category.partita));
  openSheet(DIALOG, 'import-sheet-search');
  choice.open();
}

export async function salvaProdottoImportato() {
  const pressed = targetCategory;
  if (!pressed) return;
  const category = CONFIG_MENU.value[placeOf(CONFIG_MENU.value, pressed)];
  const sheet = choice.chosen();
  if (!sheet)
    return showCustomAlert(
      spoken(html`Seleziona un prodotto dal catalogo.`, html`Choose a dish from the catalogue.`),
      spoken('Attenzione', 'Attention'),
    );
  if (category?.prodotti.some(({ id_catalogo }) => id_catalogo === sheet.id))
    return showCustomAlert(
      spoken(
        html`Questo prodotto è già presente in questa categoria.`,
        html`This category has this dish already.`,
      ),
      spoken('Attenzione', 'Attention'),
    );
  if (isMistypedPrice('import-price')) return;
  const dish: Dish = {
    id_catalogo: sheet.id,
    nome: nameOf(sheet),
    prezzo: typedAmount(field('import-price').value),
    ...(category &&
      isSpecial(category.partita) && { tipo_ayce: field('import-section').value as 'food' | 'bibita' }),
  };
  dismiss(DIALOG);
  await saveMenuConfigToDB((menu) => withNewDish(menu, pressed, dish));
}
