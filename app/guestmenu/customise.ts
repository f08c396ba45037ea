import { html, nothing } from 'lit-html';
import type { AllergenKey } from '../allergens/allergen-words';
import { element, field, hide, show, write } from '../ground/page';
import { isUnknown } from '../ground/stored';
import {
  type ChoiceGroup,
  type ComposedDish,
  chosenIn,
  isChosen,
  limitReached,
  withOption,
} from '../ordering/composed';
import { isFormula } from '../ordering/menu';
import { euro, hasPrice, tightEuro } from '../shell/prices';
import { labelOf } from './allergens';
import { beginDish, type CustomDish, lineOf, unitPrice, withOneMore } from './custom-dish';
import { draw, redraw } from './drawing';
import { getStatoAyceTavolo, menuOfTable } from './formulas';
import { canOpen, isFull, isInStock, tellDrinksFull, tellRoundFull } from './limits';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { isExcluded, isSelfOrdered, isToAsk, sheetOf } from './offer';
import { page } from './state';

/** Opens the sheet of a dish, where the guest customises it and adds it to the cart. */
export function apriPersonalizzaPiatto(idxCat: number, idxProd: number) {
  const category = menuOfTable()[idxCat];
  const product = category?.prodotti[idxProd];
  if (!category || !product || !isSelfOrdered(category)) return;
  const formula = isFormula(category) ? getStatoAyceTavolo().byNome.get(category.nome) : undefined;
  const dish = {
    ...beginDish(
      product,
      formula ? { ...category, nome: formula.nome } : category,
      Boolean(formula),
      sheetOf(product.id_catalogo).ingredienti,
    ),
    idxCat,
    idxProd,
  };
  if (formula && !canOpen(formula, dish)) return;
  page.TEMP_CUSTOM_ITEM = dish;
  write('cust-dish-title', `${dish.componibile ? '🧩 ' : ''}${dish.nome}`);
  renderCorpoModaleCustomize();
  field('cust-note-libere').value = '';
  show('md-modal-customize');
  field('cust-modal-body').scrollTop = 0;
  field('cust-dish-title').focus();
}

export const chiudiModaleCustomize = () => hide('md-modal-customize');

export function renderCorpoModaleCustomize() {
  const dish = page.TEMP_CUSTOM_ITEM;
  if (!dish) return;
  const typed = element<HTMLInputElement>('cust-note-libere')?.value ?? '';
  const extras = dish.extraList
    .map((extra, place) => ({ extra, place }))
    .filter(({ extra }) => !isExcluded(extra.id_catalogo));
  draw(
    html`
      ${dish.componibile ? choices(dish, dish.componibile) : nothing}
      ${
        dish.removable.length
          ? optionList('Vuoi togliere qualche ingrediente?', dish.removable, (ingredient) => {
              const isOut = dish.senzaSet.has(ingredient);
              return html`
                <button class="option ${isOut ? 'option-out' : ''}" type="button" aria-pressed=${isOut}
                  @click=${() => toggleSenzaCust(ingredient)}>${isOut ? `❌ Senza ${ingredient}` : ingredient}</button>
              `;
            })
          : nothing
      }
      ${
        extras.length
          ? optionList(
              'Aggiunte e Varianti disponibili:',
              extras,
              ({ extra: { id_catalogo, nome, prezzo }, place }) =>
                option(
                  nome,
                  prezzo,
                  dish.extraSet.has(place),
                  () => toggleExtraCust(place),
                  marksOf(id_catalogo),
                ),
            )
          : nothing
      }
      <label class="note-field">
        <span>Note aggiuntive per la cucina (opzionale):</span>
        <input id="cust-note-libere" type="text" maxlength="300" autocomplete="off" enterkeyhint="done"
          placeholder="Es. Ben cotta, tagliata a spicchi..." />
      </label>
    `,
    field('cust-modal-body'),
  );
  field('cust-note-libere').value = typed;
  aggiornaBottonePrezzoCustomize();
}

export function aggiornaBottonePrezzoCustomize() {
  if (page.TEMP_CUSTOM_ITEM)
    draw(
      html`<span class="sign">➕</span> Aggiungi all'Ordine (${euro(unitPrice(page.TEMP_CUSTOM_ITEM))})`,
      field('btn-confirm-customize'),
    );
}

const optionList = <T>(title: string, offered: T[], draw: (offer: T) => unknown) => html`
  <section class="options"><h3>${title}</h3><div class="option-list">${offered.map(draw)}</div></section>
`;

const option = (
  name: string,
  price: number,
  isChosen: boolean,
  toggle: () => void,
  marks = '',
  isDim = false,
) => html`
  <button class="option ${isDim ? 'option-dim' : ''}" type="button" aria-pressed=${isChosen} @click=${toggle}>
    ${isChosen ? '✔️' : '➕'} ${name} ${marks} ${hasPrice(price) ? html`<span>(+${tightEuro(price)})</span>` : ''}
  </button>
`;

function choices({ compSelected }: CustomDish, dish: ComposedDish) {
  const { max_inclusi: included, prezzo_extra_oltre: beyond } = dish;
  const more = compSelected.length - included;
  return html`
    <p class="choice-count">
      <strong>🧩 Scelti: ${Math.min(compSelected.length, included)} / ${included} inclusi${more > 0 ? ` (+${more} extra)` : ''}</strong>
      <span>${beyond > 0 ? `Oltre ${included}: +${tightEuro(beyond)} cad.` : `Max ${included} scelte`}</span>
    </p>
    ${dish.gruppi.map((group, place) => choiceGroup(dish, group, place))}
  `;
}

function choiceGroup(dish: ComposedDish, group: ChoiceGroup, place: number) {
  const { compSelected } = page.TEMP_CUSTOM_ITEM!;
  const offered = group.opzioni
    .map((option, position) => ({ option, position }))
    .filter(({ option }) => !isExcluded(option.id_catalogo));
  if (!offered.length) return nothing;
  const limit = group.max_scelte;
  const title =
    limit > 0 ? `${group.nome} (Max ${limit} • ${chosenIn(compSelected, group)}/${limit})` : group.nome;
  return optionList(title, offered, ({ option: { id_catalogo, nome, supplemento }, position }) => {
    const isTaken = isChosen(compSelected, group, group.opzioni[position]!);
    return option(
      nome,
      supplemento,
      isTaken,
      () => toggleComponibileCust(place, position),
      marksOf(id_catalogo),
      !isTaken && limitReached(dish, compSelected, group) !== undefined,
    );
  });
}

/** The allergens of an option, as icons. Those of the dish do not include them. */
function marksOf(id: string) {
  const { allergeni, tracce } = sheetOf(id);
  const icons = (keys: AllergenKey[]) => keys.map((key) => labelOf(key).split(' ')[0]).join('');
  return [
    icons(allergeni),
    tracce.length ? `(tracce: ${icons(tracce)})` : '',
    isToAsk(id) ? '⚠️ allergeni non dichiarati' : '',
  ]
    .filter(Boolean)
    .join(' ');
}

export function toggleComponibileCust(groupPlace: number, optionPlace: number) {
  const dish = page.TEMP_CUSTOM_ITEM;
  const group = dish?.componibile?.gruppi[groupPlace];
  const option = group?.opzioni[optionPlace];
  if (!dish?.componibile || !group || !option) return;
  const limit =
    !isChosen(dish.compSelected, group, option) && limitReached(dish.componibile, dish.compSelected, group);
  if (limit) return tellLimit(limit, dish.componibile, group);
  dish.compSelected = withOption(dish.compSelected, group, option);
  renderCorpoModaleCustomize();
}

function tellLimit(
  limit: 'group' | 'dish',
  { max_inclusi }: ComposedDish,
  { nome, max_scelte }: ChoiceGroup,
) {
  if (limit === 'group')
    mostraAvvisoZelu(
      html`Puoi scegliere al massimo <strong>${max_scelte}</strong> ${max_scelte === 1 ? 'opzione' : 'opzioni'} nella sezione <strong>${nome}</strong>.`,
      'Limite Sezione',
      '⚠️',
      COLOURS.limit,
    );
  else
    mostraAvvisoZelu(
      html`Hai già selezionato tutti i <strong>${max_inclusi} ingredienti</strong> inclusi in questo piatto.`,
      'Limite Ingredienti',
      '🧩',
      COLOURS.staff,
    );
}

const toggle = <T>(chosen: Set<T> | undefined, value: T) => {
  if (!chosen?.delete(value)) chosen?.add(value);
  renderCorpoModaleCustomize();
};

export const toggleSenzaCust = (ingredient: string) => toggle(page.TEMP_CUSTOM_ITEM?.senzaSet, ingredient);
export const toggleExtraCust = (place: number) => toggle(page.TEMP_CUSTOM_ITEM?.extraSet, place);

/** Adds the dish to the cart, if all limits allow it. */
export function confermaAggiuntaPersonalizzata() {
  const dish = page.TEMP_CUSTOM_ITEM;
  if (!dish || lacksChoices(dish) || !fitsFormula(dish) || !isInStock(dish.id, dish.scorta_limite)) return;
  if (isUnpriced(dish)) return;
  page.SELF_CART = withOneMore(page.SELF_CART, lineOf(dish, field('cust-note-libere').value));
  chiudiModaleCustomize();
  redraw('cart bar', 'menu');
}

function lacksChoices({ componibile, compSelected }: CustomDish): boolean {
  const least = componibile?.min_obbligatori ?? 0;
  if (compSelected.length >= least) return false;
  mostraAvvisoZelu(
    html`Seleziona almeno <strong>${least} ${least === 1 ? 'ingrediente' : 'ingredienti'}</strong> per comporre questo piatto.`,
    'Scelta Incompleta',
    '🧩',
    COLOURS.staff,
  );
  return true;
}

/**
 * Whether the dish's price is unreadable. If so, tells the guest to ask the staff: otherwise, the dish would be free.
 */
function isUnpriced(dish: CustomDish): boolean {
  if (!isUnknown(unitPrice(dish))) return false;
  mostraAvvisoZelu(
    html`Il prezzo di questa scelta non è disponibile. Chiedi al personale.`,
    'Prezzo da Chiedere',
    '💶',
    COLOURS.staff,
  );
  return true;
}

function fitsFormula(dish: CustomDish): boolean {
  if (!dish.ayce_formula) return true;
  const formula = getStatoAyceTavolo().byNome.get(dish.ayce_formula);
  if (!formula || formula.postiEffettivi <= 0) return false;
  if (!isFull(formula, dish)) return true;
  chiudiModaleCustomize();
  if (dish.is_ayce_drink_inclusa) tellDrinksFull(formula);
  else tellRoundFull(formula, 'adding');
  return false;
}
