import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { field, isDisplayed } from '../ground/page';
import { openStore } from '../ground/state';
import { CONFIG_MENU, changeMenu } from '../menu/menu-record';
import { type Category, type Dish, isSoldOut, stockOf } from '../ordering/menu';
import { spoken, spokenLabel } from '../shell/dictionary';
import { save } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { display } from './display-state';
import { typedStock, withStock } from './stock';

const PANEL = 'modal-kds-esauriti';

/** Where a station says what has run out. The tills and the guests' phones follow at once. */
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

/** Follows the menu, but takes nothing from under the hands of whoever types a number. */
export function refreshStock() {
  if (isDisplayed(PANEL) && document.activeElement?.closest('#kds-stock input') === null) drawStock();
}

function drawStock() {
  const own = CONFIG_MENU.value
    .map((category, position): [Category, number] => [category, position])
    .filter(([{ partita, prodotti }]) => partita === display.KDS_PARTITA_ATTIVA && prodotti.length);
  render(
    own.length
      ? own.map(
          ([{ nome, prodotti }, category]) => html`
            <section>
              <h3>📁 ${nome}</h3>
              <ul class="list">${prodotti.map((dish, position) => stockRow(dish, category, position))}</ul>
            </section>
          `,
        )
      : html`<p class="empty">${spoken('Nessun prodotto trovato in questa postazione.', 'No dish found for this station.')}</p>`,
    field('kds-stock'),
  );
}

const stockRow = (dish: Dish, category: number, position: number) => html`
  <li class="kds-stocked" ?data-sold-out=${isSoldOut(dish)}>
    <strong class="push">${dish.nome}</strong>
    <label>
      ${spoken('Scorta:', 'Left:')}
      <input
        type="number"
        min="0"
        inputmode="numeric"
        placeholder="∞"
        .value=${live(String(stockOf(dish) ?? ''))}
        @change=${({ target }: Event) => impostaScortaKDS(category, position, (target as HTMLInputElement).value)}
      />
    </label>
    <button type="button" class="btn ${isSoldOut(dish) ? 'btn-danger' : 'btn-quiet'}" @click=${(event: Event) => toggleEsauritoKDS(category, position, event)}>
      ${isSoldOut(dish) ? `🛑 ${spoken('SBLOCCA', 'UNBLOCK')}` : `❌ ${spoken('BLOCCA', 'BLOCK')}`}
    </button>
  </li>
`;

export const impostaScortaKDS = (category: number, position: number, typed: string) =>
  setStock(category, position, () => typedStock(typed));

/** Blocks a dish, or sells it again without a limit. */
export const toggleEsauritoKDS = (category: number, position: number, event?: Event) =>
  setStock(category, position, (dish) => (isSoldOut(dish) ? null : 0), event?.currentTarget);

async function setStock(
  category: number,
  position: number,
  stockAfter: (dish: Dish) => number | null,
  pressed?: EventTarget | null,
) {
  const store = openStore();
  const { nome, prodotti } = CONFIG_MENU.value[category] ?? {};
  const dish = prodotti?.[position];
  if (!store || nome === undefined || !dish) return;
  const stock = stockAfter(dish);
  const changed = (menu: Category[]) => withStock(menu, { category: nome, dish: dish.id_catalogo }, stock);
  const isStored = await save({
    button: (pressed as HTMLButtonElement | null) ?? undefined,
    write: () => changeMenu(store, changed),
  });
  if (isStored && store === openStore()) CONFIG_MENU.value = changed(CONFIG_MENU.value);
  drawStock();
}
