import { html } from 'lit-html';
import { categoryIcon } from '../allergens/sheet-texts';
import { field, show } from '../ground/page';
import { type Dish, isSpecial } from '../ordering/menu';
import { showCustomAlert } from '../shell/dialogs';
import { openSheet, type Sheet } from '../shell/sheets';
import { catalogueChoice, nameOf } from './catalogue-choice';
import { categoryAt, withNewDish } from './changes';
import { CONFIG_MENU } from './menu-record';
import { amountField, cancelOr, dismiss } from './pieces';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';
import { typedAmount } from './typed';

const DIALOG = 'modal-import-catalogo';

const choice = catalogueChoice('import-sheet', 'Prodotto dal Catalogo', {
  loading: '-- Caricamento in corso... --',
  none: '(Nessun prodotto trovato nel Catalogo Globale)',
  first: '-- Seleziona un prodotto --',
  offers: () => true,
  option: (sheet) => `${categoryIcon(sheet.categoria)} ${nameOf(sheet)} (${sheet.categoria || 'Varie'})`,
});

/** Puts a sheet of the catalogue on sale in the chosen category. */
export const importDialog: Sheet = {
  id: DIALOG,
  heading: html`📥 Importa nel Menu`,
  close: () => dismiss(DIALOG),
  content: html`
    <p class="muted small">Scegli un piatto dal Catalogo Globale e impostagli il prezzo di vendita per la cassa.</p>
    <form class="stack" novalidate @submit=${salvaProdottoImportato}>
      <div class="field">
        <span>Prodotto dal Catalogo:</span>
        ${choice.fields}
      </div>
      <label class="field">
        <span>Prezzo di Vendita al pubblico (€):</span>
        ${amountField('import-price', 'Prezzo di Vendita al pubblico (€)', 'Es. 12.50')}
      </label>
      <label id="import-section-box" class="field hidden">
        <span>Sezione nella Formula Special</span>
        <select id="import-section">
          <option value="food">🍽️ Food (Piatto — KDS Speciale)</option>
          <option value="bibita">🍹 Bibita (Inclusa 1° giro — KDS Bar)</option>
        </select>
      </label>
      <p class="muted small">Nota: Se lasci vuoto o 0, il prezzo non verrà mostrato nel preconto.</p>
      ${cancelOr(DIALOG, '➕ Aggiungi al Menu')}
    </form>
  `,
};

const chosenCategory = () => CONFIG_MENU.value[selection.position ?? -1];

export function apriImportazioneProdotto() {
  const category = chosenCategory();
  if (!category) return;
  field('import-price').value = '';
  field('import-section').value = 'food';
  show('import-section-box', isSpecial(category.partita));
  openSheet(DIALOG, 'import-sheet-search');
  choice.open();
}

export async function salvaProdottoImportato() {
  const category = chosenCategory();
  const sheet = choice.chosen();
  if (!sheet) return showCustomAlert(html`Seleziona un prodotto dal catalogo.`, 'Attenzione');
  if (!category) return dismiss(DIALOG);
  if (category.prodotti.some(({ id_catalogo }) => id_catalogo === sheet.id))
    return showCustomAlert(html`Questo prodotto è già presente in questa categoria.`, 'Attenzione');
  const dish: Dish = {
    id_catalogo: sheet.id,
    nome: nameOf(sheet),
    prezzo: typedAmount(field('import-price').value),
    ...(isSpecial(category.partita) && { tipo_ayce: field('import-section').value as 'food' | 'bibita' }),
  };
  const pressed = categoryAt(CONFIG_MENU.value, selection.position!)!;
  dismiss(DIALOG);
  await saveMenuConfigToDB((menu) => withNewDish(menu, pressed, dish));
}
