import { html } from 'lit-html';
import type { FormulaState } from '../ordering/formulas';
import { portionsOf } from '../ordering/lines';
import { stockOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { drinksTaken, foodInCart } from './formulas';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { page } from './state';

// Limits of the cart. A guest who reaches one sees a notice. Its words depend on whether the guest opens a dish, adds
// it, or changes the cart.

type Part = Pick<OrderLine, 'is_ayce_drink_inclusa'>;

/** Whether the stock allows another portion. If not, tells the guest. */
export function isInStock(id: string, limit: number | null): boolean {
  if (limit === null || portionsOf(page.SELF_CART, (line) => line.id === id) < limit) return true;
  mostraAvvisoZelu(
    html`Sono rimaste solo <strong>${limit} porzioni</strong> disponibili per questo piatto.`,
    'Scorte Limitate',
    '⚠️',
    COLOURS.limit,
  );
  return false;
}

/**
 * The remaining portions of a dish, or `null` without a limit. If several categories contain the dish, the first one
 * with a limit counts.
 */
export const stockInMenu = (id: string): number | null =>
  page.MD_MENU.flatMap(({ prodotti }) => prodotti.find(({ id_catalogo }) => id_catalogo === id) ?? [])
    .map(stockOf)
    .find((limit) => limit !== null) ?? null;

/**
 * Whether a formula's limit is reached: for a drink, the limit of included drinks, and for a dish, that of this round.
 */
export const isFull = (formula: FormulaState, { is_ayce_drink_inclusa }: Part) =>
  (is_ayce_drink_inclusa ? drinksTaken(formula) : foodInCart(formula.nome)) >= formula.postiEffettivi;

export function tellDrinksFull({ postiEffettivi }: FormulaState, isInCart = false) {
  const message = isInCart
    ? html`Hai già raggiunto il limite di <strong>${postiEffettivi} bibite</strong> incluse nel 1° giro.`
    : html`Hai già selezionato tutte le <strong>${postiEffettivi} bibite</strong> incluse nel 1° giro.`;
  mostraAvvisoZelu(message, 'Limite Bibite 1° Giro', '🍹', COLOURS.information);
}

export function tellRoundFull({ postiEffettivi }: FormulaState, at: 'opening' | 'adding' | 'cart') {
  const dishes = html`<strong>${postiEffettivi} ${postiEffettivi === 1 ? 'piatto' : 'piatti'}</strong>`;
  const message = {
    opening: html`Puoi aggiungere al massimo ${dishes} Food per giro. Invia l'ordine e attendi la consegna per il giro successivo!`,
    adding: html`Puoi aggiungere al massimo ${dishes} Food per giro con questa formula.`,
    cart: html`Puoi ordinare al massimo ${dishes} Food per giro con questa formula.`,
  }[at];
  mostraAvvisoZelu(message, 'Limite Giro Raggiunto', '♾️', COLOURS.limit);
}

/** Whether the guest can open a formula's dish to order it. If not, a notice says why. */
export function canOpen(formula: FormulaState, dish: Part): boolean {
  if (formula.postiEffettivi <= 0) {
    mostraAvvisoZelu(
      'Seleziona prima quante persone partecipano a questa formula dal riquadro in alto.',
      'Seleziona Partecipanti',
      '⭐',
      COLOURS.limit,
    );
    return false;
  }
  if (!dish.is_ayce_drink_inclusa && formula.inAttesaConsegna) {
    mostraAvvisoZelu(
      html`Attendi che il cameriere segni <strong>CONSEGNATO</strong> sul giro attuale prima di ordinare il successivo.`,
      'Giro in Corso',
      '⏳',
      COLOURS.limit,
    );
    return false;
  }
  if (!isFull(formula, dish)) return true;
  if (dish.is_ayce_drink_inclusa) tellDrinksFull(formula);
  else tellRoundFull(formula, 'opening');
  return false;
}
