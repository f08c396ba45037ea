import { html } from 'lit-html';
import { field } from '../ground/page';
import { boardOf, type Category, isOffered } from '../ordering/menu';
import { spokenLabel } from '../shell/dictionary';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { categoryAt, type PressedCategory, placeOf, withCategory } from './changes';
import { formButtons } from './dialog-parts';
import { warnOfFreeDishes } from './free-dish-warning';
import { CONFIG_MENU } from './menu-record';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';
import { stationChoices } from './stations';

const DIALOG = 'modal-modifica-categoria';

export const categoryDialog: Sheet = {
  id: DIALOG,
  heading: html`✏️ ${spokenLabel('Modifica Categoria', 'Edit category')}`,
  close: () => dismiss(DIALOG),
  content: html`
    <form class="stack" novalidate @submit=${salvaModificaCategoria}>
      <label class="field">
        <span>${spokenLabel('Nome Categoria', 'Name of the category')}</span>
        <input id="edit-category-name" type="text" autocomplete="off" />
      </label>
      <label class="field">
        <span>${spokenLabel('Destinazione (KDS)', 'Station (KDS)')}</span>
        <select id="edit-category-station">
          ${stationChoices.map(([station, name]) => html`<option value=${station}>${name}</option>`)}
        </select>
      </label>
      <label class="switch">
        <span>${spokenLabel('Visibile nel modulo Asporto / Delivery', 'Takeaway and delivery')}</span>
        <input id="edit-category-takeaway" type="checkbox" />
      </label>
      <label class="switch">
        <span>${spokenLabel('Abilita tasto "Aggiungi" (Ordine dal Tavolo QR)', 'Guests can order it (QR code)')}</span>
        <input id="edit-category-self-order" type="checkbox" />
      </label>
      ${formButtons(DIALOG, html`💾 ${spokenLabel('Salva', 'Save')}`)}
    </form>
  `,
};

/** The category in the dialog. Stays set after the dialog has closed. */
let edited: PressedCategory | undefined;

export const indiceCategoriaInModifica = () => (edited ? placeOf(CONFIG_MENU.value, edited) : null);

const editableFields = ({ nome, partita, abilitato_asporto, abilitato_self_order }: Category) => ({
  nome,
  partita,
  abilitato_asporto: isOffered(abilitato_asporto),
  abilitato_self_order: isOffered(abilitato_self_order),
});

export function apriModificaCategoria(position: number) {
  const category = CONFIG_MENU.value[position];
  if (!category) return;
  edited = categoryAt(CONFIG_MENU.value, position);
  const { nome, partita, abilitato_asporto, abilitato_self_order } = editableFields(category);
  field('edit-category-name').value = nome;
  field('edit-category-station').value = boardOf(partita);
  field('edit-category-takeaway').checked = abilitato_asporto;
  field('edit-category-self-order').checked = abilitato_self_order;
  openSheet(DIALOG, 'edit-category-name');
}

/** Adds the current name of a formula to its earlier ones, since open orders may refer to it. */
const withFormerName = ({ is_ayce, nome, nomi_precedenti = [] }: Category): Partial<Category> =>
  is_ayce === true ? { nomi_precedenti: [...nomi_precedenti.filter((name) => name !== nome), nome] } : {};

export async function salvaModificaCategoria() {
  const pressed = edited;
  const nome = field('edit-category-name').value.trim();
  if (!pressed || !nome) return;
  const fields = {
    nome,
    partita: field('edit-category-station').value as Category['partita'],
    abilitato_asporto: field('edit-category-takeaway').checked,
    abilitato_self_order: field('edit-category-self-order').checked,
  };
  const before = editableFields(pressed.menu[pressed.position]!);
  // Save only changed fields: a colleague may have edited the others.
  const changed = Object.fromEntries(
    Object.entries(fields).filter(([name, value]) => value !== before[name as keyof typeof fields]),
  );
  const category = CONFIG_MENU.value[placeOf(CONFIG_MENU.value, pressed)];
  const renamed = (menu: Category[]) =>
    withCategory(menu, pressed, (stored) => ({ ...changed, ...(changed.nome && withFormerName(stored)) }));
  const chosen = selection.position;
  dismiss(DIALOG);
  if (chosen !== null && placeOf(CONFIG_MENU.value, pressed) >= 0)
    selection.category = categoryAt(renamed(CONFIG_MENU.value), chosen);
  const isSaved = await saveMenuConfigToDB(renamed);
  if (isSaved && category) warnOfFreeDishes({ ...category, ...changed }, category);
}
