import { html, nothing, render } from 'lit-html';
import { readSheet } from '../../allergens/sheet-record';
import { operations } from '../../ground/operations';
import { field, show, write } from '../../ground/page';
import { isUnknown } from '../../ground/stored';
import { inTime } from '../../ground/timeouts';
import { CONFIG_MENU } from '../../menu/menu-record';
import { exact } from '../../ordering/account';
import { varied } from '../../ordering/cart';
import { INCLUDED_DRINK } from '../../ordering/formulas';
import { ingredientsOf, partsOfNote } from '../../ordering/ingredients';
import { sameExtras } from '../../ordering/lines';
import { type Category, type Dish, isCalled, isFormula } from '../../ordering/menu';
import { courseOf, type Extra, type OrderLine } from '../../ordering/order';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { hasPrice, tightEuro } from '../../shell/prices';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { changedSince, entry, entryChanged } from './entry';
import { refuseUnpriced } from './refusals';

const DIALOG = 'modal-variazioni-comanda';

interface Ingredient {
  nome: string;
  stato: 'normale' | 'senza';
  /** Whether the ingredient cannot be left out. */
  essenziale: boolean;
}

/** The choices in the open dialog. Each field is also a global variable. */
export const variations = {
  INDICE_RIGA_VARIAZIONI: null as number | null,
  INGREDIENTI_TEMP: [] as Ingredient[],
  EXTRA_TEMP: [] as (Extra & { scelto: boolean })[],
};

export const variationsSheet: Sheet = {
  id: DIALOG,
  heading: html`${spokenLabel('Variazioni:', 'Changes:')} <span id="variazioni-piatto"></span>`,
  close: chiudiModaleVariazioni,
  content: html`
    <section class="stack">
      <h3>${spokenLabel('Modifica Ingredienti Base', 'Ingredients')}</h3>
      <p id="variazioni-attesa" class="muted">
        ${spokenLabel('⏳ Estrazione ricetta in corso...', '⏳ Looking up the recipe...')}
      </p>
      <div id="variazioni-ingredienti"></div>
    </section>
    <section id="variazioni-blocco-extra" class="stack">
      <h3>➕ ${spokenLabel('Aggiunte / Extra a pagamento', 'Paid extras')}</h3>
      <div id="variazioni-extra" class="till-extras"></div>
    </section>
    <label class="field">
      ${spokenLabel('Note libere (Cottura, intolleranze, ecc.)', 'Notes (how it is cooked, intolerances...)')}
      <textarea
        id="variazioni-note"
        placeholder="Es. Ben cotta, tagliare a metà..."
        data-english-placeholder="E.g. well done, cut in half..."
      ></textarea>
    </label>
    <div class="toolbar">
      <button type="button" class="btn" @click=${salvaVariazioniIntelligenti}>
        💾 ${spokenLabel('Conferma Variazioni', 'Confirm')}
      </button>
    </div>
  `,
};

/** Opens the notes and extras of an order line or, for a composed dish, its choices. */
export function notaRigaCarrello(position: number) {
  const line = entry.CARRELLO_COMANDA[position];
  if (!line) return;
  variations.INDICE_RIGA_VARIAZIONI = position;
  const holders = categoriesWith(line);
  const composed = holders.find(({ dish }) => dish.componibile?.attivo)?.dish.componibile;
  if (composed)
    return operations.apriCompositorePiattoPOS(
      {
        id: line.id,
        nome: line.nome,
        prezzo_base: line.prezzo_base,
        uscita: courseOf(line),
        is_ayce_item: line.is_ayce_item ?? false,
        is_ayce_drink_inclusa: line.is_ayce_drink_inclusa ?? false,
        ayce_partita: line.ayce_partita ?? null,
        ayce_formula: line.ayce_formula ?? null,
        componibile: composed,
      },
      position,
    );

  const { dish, extra = [] } = holders[0] ?? {};
  write('variazioni-piatto', line.nome);
  field('variazioni-note').value = line.noteLibere ?? remarksOf(line);
  variations.EXTRA_TEMP = extrasFor(line, extra);
  show('variazioni-blocco-extra', variations.EXTRA_TEMP.length > 0);
  disegnaListaExtraVariazioni();
  openSheet(DIALOG);
  return loadIngredients(line, dish?.ingredienti_essenziali ?? []);
}

/** The categories that contain the dish. The one from which it was probably ordered comes first. */
function categoriesWith(line: OrderLine) {
  const similarity = ({ dish, category }: { dish: Dish; category: Category }) =>
    2 * Number(isSoldLike(line, category)) + Number(dish.prezzo === line.prezzo_base);
  return CONFIG_MENU.value
    .flatMap((category) =>
      category.prodotti
        .filter(({ id_catalogo }) => id_catalogo === line.id)
        .map((dish) => ({ dish, category, extra: category.extra ?? [] })),
    )
    .toSorted((one, other) => similarity(other) - similarity(one));
}

/** Whether a category sells the dish as in the order line: in the same formula, or outside any formula. */
const isSoldLike = ({ ayce_formula }: OrderLine, category: Category) =>
  ayce_formula ? isCalled(category, ayce_formula) : !isFormula(category);

/** The choices of a composed dish. The order line keeps them even if the menu no longer offers the dish as composed. */
const choicesOf = ({ extra_aggiunti = [] }: OrderLine) =>
  extra_aggiunti.filter(({ is_componibile_opt }) => is_componibile_opt);

/**
 * Whether two extras are the same. The ID decides, since names are not unique. Only an extra that was recreated with a
 * new ID is found by its name.
 */
const isExtra = (added: Extra, extra: Extra, offered: Extra[]) =>
  added.id_catalogo === extra.id_catalogo ||
  (added.nome === extra.nome && !offered.some(({ id_catalogo }) => id_catalogo === added.id_catalogo));

/**
 * The extras that the waiter can choose. Includes those already in the order line, at their old price, even if the
 * category does not offer them: otherwise, saving a note would remove them.
 */
function extrasFor({ extra_aggiunti = [] }: OrderLine, offered: Extra[]): typeof variations.EXTRA_TEMP {
  const added = extra_aggiunti.filter(({ is_componibile_opt }) => !is_componibile_opt);
  const others = added.filter((one) => !offered.some((extra) => isExtra(one, extra, offered)));
  return [
    ...offered.map((extra) => {
      const own = added.find((one) => isExtra(one, extra, offered));
      return { ...(own ?? extra), scelto: own !== undefined };
    }),
    ...others.map((one) => ({ ...one, scelto: true })),
  ];
}

/** Returns the free text in an order line's note. Lines that guests have ordered have no separate field for it. */
const remarksOf = ({ note }: OrderLine) =>
  partsOfNote(note)
    .remarks.filter((part) => part !== INCLUDED_DRINK)
    .join(' | ');

/**
 * The omitted ingredients of an order line, which are stored as "Senza ...". Free text of the staff, such as "senza
 * sale", does not count.
 */
const omittedIn = ({ note, noteLibere }: OrderLine) =>
  partsOfNote(noteLibere && note.endsWith(noteLibere) ? note.slice(0, -noteLibere.length) : note).removed;

/**
 * Loads the dish's ingredients. Those already left out are shown at once, and stay even if the recipe lacks them or
 * cannot be read: they may be allergens.
 */
async function loadIngredients(line: OrderLine, essential: string[]) {
  const removed = omittedIn(line).map((part) => part.slice('senza'.length).trim());
  const known = removed.map((nome): Ingredient => ({ nome, stato: 'senza', essenziale: false }));
  variations.INGREDIENTI_TEMP = known;
  const isStillOpen = () => variations.INGREDIENTI_TEMP === known;
  show('variazioni-attesa');
  if (known.length) disegnaListaIngredientiVariazioni();
  else render(nothing, field('variazioni-ingredienti'));
  const sheet = await inTime(readSheet(line.id)).catch(console.warn);
  if (!isStillOpen()) return;
  const names = ingredientsOf(sheet ?? {});
  variations.INGREDIENTI_TEMP = [
    ...names.map(
      (nome) =>
        known.find((one) => one.nome === nome) ?? {
          nome,
          stato: 'normale' as const,
          essenziale: essential.includes(nome),
        },
    ),
    ...known.filter(({ nome }) => !names.includes(nome)),
  ];
  show('variazioni-attesa', false);
  disegnaListaIngredientiVariazioni();
}

export function disegnaListaIngredientiVariazioni() {
  const ingredients = variations.INGREDIENTI_TEMP;
  const row = (ingredient: Ingredient, position: number) =>
    ingredient.essenziale
      ? nothing
      : html`
          <li>
            ${ingredient.stato === 'senza' ? html`<s class="push">${ingredient.nome}</s>` : html`<span class="push">${ingredient.nome}</span>`}
            <button
              type="button"
              class="btn btn-quiet till-without"
              aria-pressed=${ingredient.stato === 'senza'}
              @click=${() => cambiaStatoIngrediente(position, 'senza')}
            >❌ ${spoken('Senza', 'Without')}</button>
          </li>
        `;
  const none = spoken(
    html`Nessun ingrediente specifico registrato in anagrafica.<br />Usa le note libere per le modifiche.`,
    html`No ingredients are recorded for this dish.<br />Write changes into the notes.`,
  );
  const allEssential = spoken(
    html`Tutti gli ingredienti base di questo piatto sono bloccati.<br />Usa lo spazio qui sotto per note speciali.`,
    html`No ingredient of this dish can be left out.<br />Write special requests below.`,
  );
  const isChoice = ingredients.some(({ essenziale }) => !essenziale);
  render(
    isChoice
      ? html`<ul class="list">${ingredients.map(row)}</ul>`
      : html`<p class="muted">${ingredients.length ? allEssential : none}</p>`,
    field('variazioni-ingredienti'),
  );
}

export function disegnaListaExtraVariazioni() {
  render(
    variations.EXTRA_TEMP.map(
      ({ nome, prezzo, scelto }, position) => html`
        <button type="button" class="btn btn-quiet" aria-pressed=${scelto} @click=${() => toggleExtraVariazione(position)}>
          ${scelto ? '✔️' : '➕'} ${nome} ${hasPrice(prezzo) ? `(+${tightEuro(prezzo)})` : nothing}
        </button>
      `,
    ),
    field('variazioni-extra'),
  );
}

export function cambiaStatoIngrediente(position: number, state: 'senza') {
  const ingredient = variations.INGREDIENTI_TEMP[position]!;
  ingredient.stato = ingredient.stato === state ? 'normale' : state;
  disegnaListaIngredientiVariazioni();
}

export function toggleExtraVariazione(position: number) {
  const extra = variations.EXTRA_TEMP[position]!;
  extra.scelto = !extra.scelto;
  disegnaListaExtraVariazioni();
}

export function chiudiModaleVariazioni() {
  closeSheet(DIALOG);
}

/**
 * Normalises a note for comparison: other capitals or another sequence of its parts must not make the kitchen prepare a
 * dish again.
 */
const normalisedNote = (note: string) => {
  const { removed, remarks } = partsOfNote(note);
  return [...removed, ...remarks.filter((part) => part !== INCLUDED_DRINK)].sort().join(' | ').toLowerCase();
};

/** Sorts the chosen extras as in the order line: the kitchen would take another sequence for a change. */
function sortedLike({ extra_aggiunti = [] }: OrderLine, extras: Extra[]) {
  const place = ({ id_catalogo }: Extra) => {
    const found = extra_aggiunti.findIndex((one) => one.id_catalogo === id_catalogo);
    return found < 0 ? extra_aggiunti.length : found;
  };
  return extras.toSorted((one, other) => place(one) - place(other));
}

/** Applies the changes to one portion of the order line. */
export function salvaVariazioniIntelligenti() {
  const line = entry.CARRELLO_COMANDA[variations.INDICE_RIGA_VARIAZIONI ?? -1];
  if (!line) return;
  const removed = variations.INGREDIENTI_TEMP.filter(({ stato }) => stato === 'senza').map(
    ({ nome }) => nome,
  );
  const added = variations.EXTRA_TEMP.filter(({ scelto }) => scelto).map(
    ({ id_catalogo, nome, prezzo }): Extra => ({ id_catalogo, nome, prezzo }),
  );
  const extra_aggiunti = [...choicesOf(line), ...sortedLike(line, added)];
  const noteLibere = field('variazioni-note').value.trim();
  const note = [...removed.map((nome) => `Senza ${nome}`), noteLibere].filter(Boolean).join(' | ');
  const prezzo = exact(extra_aggiunti.reduce((sum, extra) => sum + extra.prezzo, line.prezzo_base));
  const unpriced = added.find((extra) => isUnknown(extra.prezzo));
  if (unpriced) return refuseUnpriced(unpriced.nome);
  const isChanged =
    normalisedNote(note) !== normalisedNote(line.note) || !sameExtras(extra_aggiunti, line.extra_aggiunti);
  const before = entry.CARRELLO_COMANDA;
  if (isChanged) {
    const variazioniMap = Object.fromEntries(removed.map((nome) => [nome, 'senza' as const]));
    entry.CARRELLO_COMANDA = varied(entry.CARRELLO_COMANDA, line, {
      note,
      noteLibere,
      variazioniMap,
      extra_aggiunti,
      prezzo,
      prezzo_base: line.prezzo_base,
    });
  }
  chiudiModaleVariazioni();
  if (isChanged) entryChanged(changedSince(before));
}
