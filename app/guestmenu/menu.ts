import { html, nothing, type TemplateResult } from 'lit-html';
import { allergensIn } from '../allergens/eu-allergens';
import { field } from '../ground/page';
import { holds } from '../ground/search';
import { type Category, type Dish, isFormula } from '../ordering/menu';
import { dishCard } from './dish-card';
import { draw, drawWith, redraw } from './drawing';
import { formulaBanner, type TableFormulas } from './formula-banner';
import { getStatoAyceTavolo, menuOfTable } from './formulas';
import { isExcluded, isSelfOrdered, sheetOf } from './offer';
import { awaited, page } from './state';

/**
 * At least this many dishes are drawn first, in whole categories: more than a phone can show. The rest of a long menu
 * follows right after.
 */
const FIRST_DISHES = 20;
let isBegun = false;

/** Draws the menu with the guest's filters. */
export function renderMenuDigitale() {
  if (awaited.size) return;
  document.querySelector('.loading')?.remove();
  draw(content(isBegun ? Number.POSITIVE_INFINITY : FIRST_DISHES), field('md-content'));
  if (!isBegun) requestAnimationFrame(() => setTimeout(renderMenuDigitale));
  isBegun = true;
}
drawWith('menu', renderMenuDigitale);

/** The formulas that were waiting for their next round when the menu was last drawn. */
let closed = '[]';

const closedIn = ({ list }: TableFormulas) =>
  JSON.stringify(list.filter(({ inAttesaConsegna }) => inAttesaConsegna).map(({ nome }) => nome));

/** Redraws the menu when a formula's next round opens or has to wait, even if the guest does nothing. */
drawWith('rounds', () => closed !== closedIn(getStatoAyceTavolo()) && renderMenuDigitale());

function content(most: number) {
  if (page.MD_PREFS.menu_digitale_attivo === false)
    return panel(
      '📕',
      'Menu Digitale attualmente non attivo',
      'Rivolgiti al personale di sala per consultare il menu.',
    );
  const table = getStatoAyceTavolo();
  closed = closedIn(table);
  const wanted = field('md-search').value.trim();
  let shown = 0;
  const categories = menuOfTable().map((category, place) => {
    const isHidden = page.CATEGORIA_FILTRO !== 'TUTTE' && page.CATEGORIA_FILTRO !== place;
    if (isHidden || shown >= most || !category.prodotti.length) return nothing;
    const block = categoryBlock(category, place, table, wanted);
    shown += block.dishes;
    return block.content;
  });
  return [
    allergensIn([wanted]).size > 0 ? notByAllergen : nothing,
    shown
      ? [page.areAllergensKnown ? nothing : noAllergens, ...categories]
      : html`<p class="nothing-found">Nessun piatto disponibile con i filtri selezionati.</p>`,
  ];
}

/**
 * Warns guests who search for an allergen. A search for "noci" (nuts) does not find pesto, which contains nuts, so
 * guests would think that pesto is safe.
 */
const notByAllergen = html`
  <p class="box box-waiting" role="status">
    ⚠️ <strong>Allergie o intolleranze?</strong> La ricerca guarda solo nomi e ingredienti: scegli con «⚠️ Allergeni» che cosa evitare.
  </p>
`;

/** Shown while the allergens cannot be read: otherwise, guests would think that the dishes have none. */
const noAllergens = html`
  <p class="box box-waiting allergens-unknown" role="status">
    ⚠️ <strong>Allergeni non disponibili al momento</strong><br />I piatti non sono filtrati. In caso di allergie o intolleranze chiedi al personale di sala.
  </p>
`;

const panel = (icon: string, title: string, text: string) => html`
  <div class="panel"><p class="panel-icon" aria-hidden="true">${icon}</p><h2>${title}</h2><p>${text}</p></div>
`;

function categoryBlock(category: Category, place: number, table: TableFormulas, wanted: string) {
  const formula = isFormula(category) ? table.byNome.get(category.nome) : undefined;
  const terms = { isOrdered: isSelfOrdered(category), formula, table };
  const cards = category.prodotti.flatMap((dish, position) =>
    isShown(dish, wanted) ? [{ dish, card: dishCard(dish, { category: place, dish: position }, terms) }] : [],
  );
  const banner = formula && terms.isOrdered ? formulaBanner(formula, table) : nothing;
  const list = (of: { card: TemplateResult }[]) =>
    html`<ul class="dishes">${of.map(({ card }) => card)}</ul>`;
  const part = (title: string, of: typeof cards) =>
    of.length ? html`<h3>${title}</h3>${list(of)}` : nothing;
  const parts = formula
    ? [
        part(
          '🍽️ Food — 1 piatto a persona per giro',
          cards.filter(({ dish }) => dish.tipo_ayce !== 'bibita'),
        ),
        part(
          '🍹 Bibite Incluse — 1 a persona solo nel 1° giro',
          cards.filter(({ dish }) => dish.tipo_ayce === 'bibita'),
        ),
      ]
    : list(cards);
  const isEmpty = !cards.length && banner === nothing;
  return {
    dishes: cards.length,
    content: isEmpty
      ? nothing
      : html`<section class="category"><h2>${category.nome}</h2>${banner} ${parts}</section>`,
  };
}

function isShown(dish: Dish, wanted: string) {
  if (page.ALLERGENI_ESCLUSI.size && isExcluded(dish.id_catalogo)) return false;
  if (!wanted) return true;
  const options = dish.componibile?.attivo ? dish.componibile.gruppi.flatMap(({ opzioni }) => opzioni) : [];
  return [
    dish.nome,
    sheetOf(dish.id_catalogo).ingredienti.join(', '),
    dish.descrizione_menu,
    ...options.map(({ nome }) => nome),
  ].some((text) => holds(text, wanted));
}

export function renderBarraCategorie() {
  const pill = (value: typeof page.CATEGORIA_FILTRO, label: string) => html`
    <button class="pill" type="button" aria-pressed=${value === page.CATEGORIA_FILTRO}
      @click=${() => selezionaCatMenu(value)}>${label}</button>
  `;
  const pills = page.MD_MENU.map(({ nome, prodotti }, place) =>
    prodotti.length ? pill(place, nome) : nothing,
  );
  draw(page.MD_MENU.length ? [pill('TUTTE', '🍽️ Tutto il Menu'), ...pills] : nothing, field('md-cat-nav'));
}
drawWith('categories', renderBarraCategorie);

export function selezionaCatMenu(value: typeof page.CATEGORIA_FILTRO) {
  page.CATEGORIA_FILTRO = value;
  redraw('categories', 'menu');
  // If the guest has scrolled down, go to the category's first dish.
  const bar = field('md-cat-nav');
  if (bar.getBoundingClientRect().top <= 0) field('md-content').scrollIntoView();
  bar.querySelector('[aria-pressed="true"]')?.scrollIntoView({ inline: 'center', block: 'nearest' });
}
