import { html, nothing } from 'lit-html';
import { isUnknown } from '../ground/stored';
import type { ComposedDish } from '../ordering/composed';
import type { FormulaState } from '../ordering/formulas';
import { type Dish, isSoldOut, stockOf } from '../ordering/menu';
import { euro, hasPrice, tightEuro } from '../shell/prices';
import { labelOf } from './allergens';
import { apriPersonalizzaPiatto } from './customise';
import { cambiaPostiFormulaAyce, drinksLeft, isBlocked, type TableFormulas } from './formula-banner';
import { isExcluded, isToAsk, sheetOf } from './offer';

/** A dish's position in the store's full menu, whatever the guest has filtered. */
interface Place {
  category: number;
  dish: number;
}

/** Whether guests can order the dish themselves. `formula`: the table's formula that includes the dish, if any. */
interface Terms {
  isOrdered: boolean;
  formula?: FormulaState;
  table: TableFormulas;
}

export const dishCard = (dish: Dish, place: Place, terms: Terms) => {
  const { ingredienti, allergeni, tracce } = sheetOf(dish.id_catalogo);
  const isGone = isSoldOut(dish);
  return html`
    <li class="dish ${isGone ? 'dish-gone' : ''}">
      <p class="dish-name"><strong>${dish.nome}</strong> ${priceOf(dish, terms)}</p>
      ${dish.descrizione_menu ? html`<p class="dish-story">${dish.descrizione_menu}</p>` : nothing}
      ${ingredienti.length ? html`<p class="dish-base"><b>Base:</b> ${ingredienti.join(', ')}</p>` : nothing}
      ${dish.componibile?.attivo ? preview(dish.componibile) : nothing}
      ${undeclaredNote(dish)}
      <div class="dish-foot">
        <p class="marks">
          ${stockMark(dish, isGone)} ${allergeni.map((key) => html`<span class="mark">${labelOf(key)}</span>`)}
          ${tracce.map((key) => html`<span class="mark mark-trace">Tracce: ${key}</span>`)}
        </p>
        ${terms.isOrdered && !isGone ? orderButton(dish, place, terms) : nothing}
      </div>
    </li>
  `;
};

function undeclaredNote({ id_catalogo, componibile }: Dish) {
  const options = componibile?.attivo ? componibile.gruppi.flatMap(({ opzioni }) => opzioni) : [];
  const names = options.filter((option) => isToAsk(option.id_catalogo)).map(({ nome }) => nome);
  const isWhole = isToAsk(id_catalogo);
  return isWhole || names.length
    ? html`<p class="dish-undeclared">⚠️ Allergeni non dichiarati${isWhole ? '' : ` per ${names.join(', ')}`}: chiedi al personale</p>`
    : nothing;
}

function priceOf({ prezzo, tipo_ayce }: Dish, { formula }: Terms) {
  if (formula)
    return html`<span class="price">${tipo_ayce === 'bibita' ? '🍹 Inclusa 1° giro' : '♾️ Incluso'}</span>`;
  return hasPrice(prezzo) ? html`<span class="price">${euro(prezzo)}</span>` : nothing;
}

function stockMark(dish: Dish, isGone: boolean) {
  if (isGone) return html`<span class="mark mark-gone">🛑 ESAURITO OGGI</span>`;
  const left = stockOf(dish);
  return left === null ? nothing : html`<span class="mark mark-last">🔥 Ultimi ${left} disponibili!</span>`;
}

const preview = ({ max_inclusi, prezzo_extra_oltre, gruppi }: ComposedDish) => html`
  <div class="dish-choices">
    <p>
      🧩 ${max_inclusi} ${max_inclusi === 1 ? 'ingrediente incluso' : 'ingredienti inclusi'}${
        prezzo_extra_oltre > 0 ? ` • Extra +${euro(prezzo_extra_oltre)} cad.` : ''
      }
    </p>
    ${gruppi.map(({ nome, max_scelte, opzioni }) => {
      const offered = opzioni.filter(({ id_catalogo }) => !isExcluded(id_catalogo));
      return offered.length
        ? html`
          <p>
            <b>${nome}${max_scelte > 0 ? ` (Max ${max_scelte})` : ''}:</b>
            ${offered
              .map(({ nome, supplemento }) =>
                supplemento > 0 ? `${nome} (+${tightEuro(supplemento)})` : nome,
              )
              .join(' • ')}
          </p>
        `
        : nothing;
    })}
  </div>
`;

function orderButton(dish: Dish, place: Place, { formula, table }: Terms) {
  const closed = (why: string) => html`<button class="add" type="button" disabled>${why}</button>`;
  const opening = (label: string) => html`
    <button class="add" type="button" aria-label="${label}: ${dish.nome}"
      @click=${() => apriPersonalizzaPiatto(place.category, place.dish)}>${label}</button>
  `;
  if (isUnknown(formula ? formula.prezzo : dish.prezzo)) return closed('🔒 Chiedi al personale');
  if (formula?.postiEffettivi === 0)
    return isBlocked(formula, table)
      ? closed('🔒 Coperti esauriti')
      : html`
        <button class="add" type="button" @click=${() => cambiaPostiFormulaAyce(formula.nome, 1)}>⭐ Seleziona Formula</button>
      `;
  if (formula && dish.tipo_ayce === 'bibita') {
    if (drinksLeft(formula) > 0) return opening('➕ Scegli Bibita');
    return closed(formula.giriInviati > 0 ? '🔒 Solo 1° giro' : '✔️ Bibita 1° giro scelta');
  }
  if (formula?.inAttesaConsegna) return closed('⏳ Attendi consegna');
  return opening(dish.componibile?.attivo ? '🧩 Componi' : '➕ Aggiungi');
}
