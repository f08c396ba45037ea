import { html } from 'lit-html';
import { field, write } from '../ground/page';
import { spoken, spokenLabel } from '../shell/dictionary';
import { isMistypedPrice } from '../shell/mistyped';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { dishAt, type PressedDish, withDish } from './changes';
import { amountField, formButtons } from './dialog-parts';
import { CONFIG_MENU } from './menu-record';
import { saveAndTell } from './saving';
import { amountText, typedAmount } from './typed-numbers';

const DIALOG = 'modal-modifica-prezzo';

export const priceDialog: Sheet = {
  id: DIALOG,
  heading: html`💶 ${spokenLabel('Modifica Prezzo', 'Change price')}`,
  close: () => dismiss(DIALOG),
  content: html`
    <form class="stack" novalidate @submit=${salvaModificaPrezzo}>
      <strong id="price-dish"></strong>
      <label class="field">
        <span>${spokenLabel('Nuovo Prezzo (€)', 'New price (€)')}</span>
        ${amountField('price-new', ['Nuovo Prezzo (€)', 'New price (€)'])}
      </label>
      ${formButtons(DIALOG, html`💾 ${spokenLabel('Salva', 'Save')}`)}
    </form>
  `,
};

export let priced: PressedDish | undefined;

export function modificaPrezzoProdottoMenu(category: number, position: number) {
  const dish = CONFIG_MENU.value[category]?.prodotti[position];
  if (!dish) return;
  priced = dishAt(CONFIG_MENU.value, category, position);
  write('price-dish', dish.nome);
  field('price-new').value = amountText(dish.prezzo);
  openSheet(DIALOG, 'price-new');
  field('price-new').select();
}

export async function salvaModificaPrezzo() {
  const pressed = priced;
  const typed = field('price-new').value;
  if (!pressed || !typed.trim() || isMistypedPrice('price-new')) return;
  const prezzo = typedAmount(typed);
  dismiss(DIALOG);
  await saveAndTell(
    (menu) => withDish(menu, pressed, () => ({ prezzo })),
    spoken(html`Prezzo aggiornato con successo!`, html`The new price applies from now on.`),
    spoken('Fatto', 'Done'),
    '💶',
  );
}
