import { html } from 'lit-html';
import { field, write } from '../ground/page';
import { spoken, spokenLabel } from '../shell/dictionary';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { dishAt, type PressedDish, withDish } from './changes';
import { formButtons } from './dialog-parts';
import { CONFIG_MENU } from './menu-record';
import { saveAndTell } from './saving';

const DIALOG = 'modal-descrizione-menu';

export const descriptionDialog: Sheet = {
  id: DIALOG,
  heading: html`💬 ${spokenLabel('Testo per Menu Digitale', 'Text for the digital menu')}`,
  close: () => dismiss(DIALOG),
  content: html`
    <form class="stack" novalidate @submit=${saveDescription}>
      <strong id="description-dish"></strong>
      <p class="muted small">
        <span class="in-italian">
          Gli ingredienti e gli allergeni vengono già mostrati in automatico dal Catalogo.<br />
          Qui puoi aggiungere una nota extra visibile <b>solo ai clienti sul Menu Digitale</b> (es.
          <i>"Lievitazione 48h con farine macinate a pietra"</i>, <i>"Consigliato dallo Chef"</i> ecc.).
        </span>
        <span class="in-english">
          Ingredients and allergens are shown by themselves, from the catalogue.<br />
          Here you can add a note that <b>only guests see on the digital menu</b> (e.g. <i>"Recommended by the chef"</i>).
        </span>
      </p>
      <textarea
        id="description-text"
        rows="3"
        aria-labelledby="description-dish"
        placeholder="Scrivi qui la descrizione aggiuntiva (opzionale)..."
        data-english-placeholder="Write it here (optional)..."
      ></textarea>
      ${formButtons(DIALOG, html`💾 ${spokenLabel('Salva Testo', 'Save')}`)}
    </form>
  `,
};

let described: PressedDish | undefined;

/** Opens the dialog for the text that guests read about a dish. */
export function modificaDescrizioneProdottoMenu(category: number, position: number) {
  const dish = CONFIG_MENU.value[category]?.prodotti[position];
  if (!dish) return;
  described = dishAt(CONFIG_MENU.value, category, position);
  write('description-dish', dish.nome);
  field('description-text').value = dish.descrizione_menu ?? '';
  openSheet(DIALOG, 'description-text');
}

async function saveDescription() {
  const pressed = described;
  if (!pressed) return;
  const descrizione_menu = field('description-text').value.trim();
  dismiss(DIALOG);
  await saveAndTell(
    (menu) => withDish(menu, pressed, () => ({ descrizione_menu })),
    spoken(html`Descrizione Menu Digitale aggiornata!`, html`Guests now read this text.`),
    spoken('Fatto', 'Done'),
    '💬',
  );
}
