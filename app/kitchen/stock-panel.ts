import { html, noChange, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { typedLeading } from '../ground/numbers';
import { field, isDisplayed } from '../ground/page';
import { openStore } from '../ground/state';
import { isUnknown } from '../ground/stored';
import { CONFIG_MENU, editMenu } from '../menu/menu-record';
import { boardOf, type Category, type Dish, isSoldOut, stockOf } from '../ordering/menu';
import { spoken, spokenLabel } from '../shell/dictionary';
import { tellMistyped } from '../shell/mistyped';
import { save } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { isBeingTyped } from '../shell/typing';
import { display } from './display-state';
import { typedStock, withStock } from './stock';

const PANEL = 'modal-kds-esauriti';

/** The dialog in which a station marks dishes as sold out. Tills and guests' phones are updated at once. */
export const stockPanel: Sheet = {
  id: PANEL,
  heading: html`🛑 Gestione Esauriti`,
  content: html`
    <p class="muted">
      ${spokenLabel(
        "Tocca un prodotto per segnarlo come esaurito. Verrà bloccato all'istante sulle casse.",
        'Tap a dish to mark it as sold out. The tills stop selling it at once.',
      )}
    </p>
    <div id="kds-stock" class="stack"></div>
    <div class="toolbar">
      <button type="button" class="btn" @click=${chiudiModaleEsauritiKDS}>✔ ${spokenLabel('CHIUDI', 'CLOSE')}</button>
    </div>
  `,
};

export function apriModaleEsauritiKDS() {
  openSheet(PANEL);
  drawStock();
}

export function chiudiModaleEsauritiKDS() {
  if (isDisplayed(PANEL)) closeSheet(PANEL);
}

export const refreshStock = () => isDisplayed(PANEL) && drawStock();

/** The dish whose stock the user is typing. Redrawing must not change its input field. */
let editedDish: string | undefined;

function drawStock() {
  const ownCategories = CONFIG_MENU.value
    .map((category, position): [Category, number] => [category, position])
    .filter(([{ partita, prodotti }]) => boardOf(partita) === display.KDS_PARTITA_ATTIVA && prodotti.length);
  render(
    ownCategories.length
      ? ownCategories.map(
          ([{ nome, prodotti }, category]) => html`
            <section>
              <h3>📁 ${nome}</h3>
              <ul class="list">
                ${repeat(
                  prodotti,
                  ({ id_catalogo }, position) => id_catalogo || position,
                  (dish, position) => stockRow(dish, category, position),
                )}
              </ul>
            </section>
          `,
        )
      : html`<p class="empty">${spoken('Nessun prodotto trovato in questa postazione.', 'No dish found for this station.')}</p>`,
    field('kds-stock'),
  );
}

function stockRow(dish: Dish, category: number, position: number) {
  const type = (isTyping: boolean) => {
    editedDish = isTyping ? dish.id_catalogo : undefined;
  };
  return html`
    <li class="kds-stocked" ?data-sold-out=${isSoldOut(dish)}>
      <strong class="push">${dish.nome}</strong>
      <label>
        ${spoken('Scorta:', 'Left:')}
        <input
          type="text" autocomplete="off"
          inputmode="numeric"
          placeholder="∞"
          .value=${editedDish === dish.id_catalogo ? noChange : live(isUnknown(dish.scorta_limite) ? '?' : String(stockOf(dish) ?? ''))}
          @input=${() => type(true)}
          @blur=${() => type(false)}
          @change=${({ target }: Event) => {
            // Wait until the user stops typing: on the way from "12" to "20" the field is empty (no limit).
            if (isBeingTyped(target as HTMLInputElement)) return;
            type(false);
            const { value } = target as HTMLInputElement;
            if (value.trim() && typedLeading(value) === null) tellMistyped(value).then(drawStock);
            else impostaScortaKDS(category, position, value);
          }}
        />
      </label>
      <button
        type="button"
        class="btn ${isSoldOut(dish) ? 'btn-danger' : 'btn-quiet'}"
        title=${isSoldOut(dish) ? spoken('Rimetti in vendita', 'Put back on sale') : spoken('Segna come esaurito', 'Mark as sold out')}
        @click=${() => toggleEsauritoKDS(category, position)}
      >
        ${isSoldOut(dish) ? `🛑 ${spoken('SBLOCCA', 'SELL AGAIN')}` : `❌ ${spoken('BLOCCA', 'STOP SELLING')}`}
      </button>
    </li>
  `;
}

export const impostaScortaKDS = (category: number, position: number, typed: string) =>
  setStock(category, position, () => typedStock(typed));

/** Marks a dish as sold out, or sells it again without a limit. */
export const toggleEsauritoKDS = (category: number, position: number) =>
  setStock(category, position, (dish) => (isSoldOut(dish) ? null : 0));

async function setStock(category: number, position: number, stockAfter: (dish: Dish) => number | null) {
  const store = openStore();
  const dish = CONFIG_MENU.value[category]?.prodotti[position];
  if (!store || !dish) return;
  const stock = stockAfter(dish);
  await save({ write: () => editMenu(store, (menu) => withStock(menu, dish.id_catalogo, stock)) });
}
