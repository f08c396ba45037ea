import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { field } from '../../ground/page';
import { categoryAt, placeOf } from '../../menu/changes';
import { CONFIG_MENU, isMenuRead } from '../../menu/menu-record';
import { freeCovers } from '../../ordering/formulas';
import { type Category, type Dish, isFormula, isOffered, isSoldOut, stockOf } from '../../ordering/menu';
import { spoken } from '../../shell/dictionary';
import { drawVisibleFirst, visiblePart } from '../../shell/in-sight';
import { euro, hasPrice } from '../../shell/prices';
import { aggiungiAlCarrello, type FormulaPart } from './adding';
import { entry, isTakeawayEntry } from './entry';
import { cambiaPostiAycePOS, getStatoAycePOS, menuOfTable } from './formula-seats';
import { markRoundServed } from './pick-up';

const isShown = ({ abilitato_asporto }: Category) => !isTakeawayEntry() || isOffered(abilitato_asporto);

let drawnMenu: Category[] = [];

/** Keeps the open category when a change of the menu has moved it to another position. */
export function keepCategoryOpen() {
  const chosen = categoryAt(drawnMenu, entry.CATEGORIA_POS_ATTIVA);
  if (chosen) entry.CATEGORIA_POS_ATTIVA = placeOf(CONFIG_MENU.value, chosen);
  renderCategoriePOS();
}

/** Draws the categories, and the dishes of the chosen one. If that category is not offered, chooses the first. */
export function renderCategoriePOS() {
  const menu = CONFIG_MENU.value;
  drawnMenu = menu;
  const offered = menu.filter(isShown);
  if (offered.length && !offered.includes(menu[entry.CATEGORIA_POS_ATTIVA]!))
    entry.CATEGORIA_POS_ATTIVA = menu.indexOf(offered[0]!);
  const button = (category: Category) => {
    const position = menu.indexOf(category);
    return html`
      <button
        type="button"
        aria-pressed=${position === entry.CATEGORIA_POS_ATTIVA}
        @click=${() => selezionaCategoriaPOS(position)}
      >📁 ${category.nome}</button>
    `;
  };
  render(
    offered.length
      ? offered.map(button)
      : html`<p class="muted">${isMenuRead.value ? spoken('Nessuna categoria disponibile.', 'No category available.') : '⏳'}</p>`,
    field('comanda-categorie'),
  );
  if (offered.length) renderProdottiPOS(entry.CATEGORIA_POS_ATTIVA);
  else render(nothing, field('comanda-piatti'));
}

const SCREENFUL = 40;

export function selezionaCategoriaPOS(position: number) {
  entry.CATEGORIA_POS_ATTIVA = position;
  drawVisibleFirst(renderCategoriePOS);
  field('comanda-piatti').scrollTop = 0;
}

/** Draws the dishes of a category. If a colleague has deleted the category, draws those of the first one. */
export function renderProdottiPOS(position = entry.CATEGORIA_POS_ATTIVA) {
  const category = menuOfTable()[position];
  if (!category) {
    if (CONFIG_MENU.value.length) renderCategoriePOS();
    return;
  }
  areSeatsShown = isSoldAsFormula(category);
  render(areSeatsShown ? formulaPanel(category) : dishes(category.prodotti), field('comanda-piatti'));
}

let areSeatsShown = false;

const isSoldAsFormula = (category: Category) => isFormula(category) && !isTakeawayEntry();

/** Updates the seats, which are shown above the dishes of a formula. Other categories need no redraw. */
export function showSeats() {
  const category = menuOfTable()[entry.CATEGORIA_POS_ATTIVA];
  if (category && (areSeatsShown || isSoldAsFormula(category))) renderProdottiPOS();
}

const dishes = (list: Dish[], part?: FormulaPart) =>
  list.length
    ? html`<div class="dishes">${repeat(
        visiblePart(list, SCREENFUL),
        ({ id_catalogo }) => id_catalogo,
        (dish, place) => card(dish, place, part),
      )}</div>`
    : html`<p class="empty">${spoken('Nessun piatto in questa categoria.', 'No dish in this category.')}</p>`;

/** How many characters of a dish's name fit into three rows on a phone. */
const SHORT_NAME_LENGTH = 26;

function card(dish: Dish, place: number, part?: FormulaPart) {
  const kind = `dish ${place < SCREENFUL ? '' : 'dish-further'} ${dish.nome.length > SHORT_NAME_LENGTH ? 'is-long' : ''}`;
  if (isSoldOut(dish))
    return html`
      <button type="button" class=${kind} disabled><s>${dish.nome}</s> <small>🛑 ${spoken('ESAURITO', 'SOLD OUT')}</small></button>
    `;
  const left = stockOf(dish);
  return html`
    <button
      type="button"
      class=${kind}
      @click=${() => aggiungiAlCarrello(dish.id_catalogo, dish.nome, dish.prezzo, part?.kind, part?.formula)}
    >
      <b>${dish.nome}</b> <small>${priceOf(dish, part)}</small>
      ${left === null ? nothing : html`<span class="dish-left">${spoken('Solo', 'Only')} ${left}!</span>`}
    </button>
  `;
}

function priceOf({ prezzo }: Dish, part?: FormulaPart) {
  if (part?.kind === 'bibita') return spoken('🍹 1° Giro (Bar)', '🍹 1st round (bar)');
  if (part) return spoken('🍽️ Incluso Formula', '🍽️ Included');
  return hasPrice(prezzo) ? euro(prezzo) : nothing;
}

/** A formula: its seats at the table, its food, and the drinks that it includes. */
function formulaPanel(category: Category) {
  const { prodotti } = category;
  const { coperti, list, byNome } = getStatoAycePOS();
  const formula = byNome[category.nome]!;
  const { nome, prezzo, postiEffettivi: seats, inAttesaConsegna } = formula;
  const drinks = prodotti.filter(({ tipo_ayce }) => tipo_ayce === 'bibita');
  const free = freeCovers(list, coperti);
  const step = (by: number, sign: string, name: string) => html`
    <button type="button" class="btn btn-quiet btn-icon" aria-label=${name} @click=${() => cambiaPostiAycePOS(nome, by)}>${sign}</button>
  `;
  return html`
    <div class="formula">
      <p>
        <b>♾️ ${nome} (${euro(prezzo)} / pers.)</b>
        <small>
          ${spoken(
            `Tavolo da ${coperti} coperti • Liberi non assegnati: ${free}`,
            `Covers at the table: ${coperti} • Not assigned: ${free}`,
          )}
        </small>
      </p>
      <div class="formula-seats">
        <span>${spoken('Coperti Formula:', 'Set menu covers:')}</span>
        ${step(-1, '-', spoken('Un coperto in meno', 'One cover less'))}
        <b>${seats}</b>
        ${step(1, '+', spoken('Un coperto in più', 'One cover more'))}
      </div>
      ${
        inAttesaConsegna
          ? html`<p class="notice warn">
              ${spoken(
                '⏳ Giro in corso: ritira il giro precedente prima di ordinare altro Food.',
                '⏳ Round under way: pick it up before you order more food.',
              )}
            </p>
            <button type="button" class="btn btn-quiet" @click=${() => markRoundServed(formula)}>✔️ ${spoken('È già al tavolo', 'It is at the table')}</button>`
          : nothing
      }
    </div>
    <h3 class="dishes-heading">${spoken(`🍽️ Food (Max ${seats} a giro)`, `🍽️ Food (max ${seats} a round)`)}</h3>
    ${dishes(
      prodotti.filter((dish) => !drinks.includes(dish)),
      { kind: 'food', formula: nome },
    )}
    ${
      drinks.length
        ? html`
            <h3 class="dishes-heading">
              ${spoken(
                `🍹 Bibite incluse (Max ${seats} solo 1° giro — va al Bar)`,
                `🍹 Drinks included (max ${seats}, 1st round only — to the bar)`,
              )}
            </h3>
            ${dishes(drinks, { kind: 'bibita', formula: nome })}
          `
        : nothing
    }
  `;
}
