import { html, nothing } from 'lit-html';
import { type Category, isFormula } from '../ordering/menu';
import { type Message, showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';

/** Warns of problems after a formula was changed: missing prices, or a station that cannot sell formulas. */
export function warnOfFreeDishes(category: Category, before?: Category) {
  const wasFormula = before !== undefined && isFormula(before);
  const isFree = (one: Category) => isFormula(one) && one.prezzo_formula === 0;
  if (isFree(category) && !(before && isFree(before))) return warn(withoutPrice(category));
  if (!wasFormula || isFormula(category)) return;
  const free = category.prodotti.filter(({ prezzo }) => prezzo === 0).map(({ nome }) => nome);
  // The category is still marked as a formula, but its new station cannot sell one.
  const isMoved = category.is_ayce === true;
  if (isMoved || free.length)
    warn(
      html`${isMoved ? withoutStation(category) : nothing} ${free.length ? withoutFormula(free) : nothing}`,
    );
}

const warn = (message: Message) => void showCustomAlert(message, spoken('Senza Prezzo', 'No price'));

const withoutPrice = ({ nome }: Category) =>
  spoken(
    html`La formula <b>${nome}</b> non ha un prezzo a persona: chi la prende non paga nulla. Scegli la categoria e scrivi il prezzo sopra i suoi piatti.`,
    html`The set menu <b>${nome}</b> has no price per person: whoever takes it pays nothing. Choose the category, and enter the price above its dishes.`,
  );

const withoutStation = ({ nome }: Category) =>
  spoken(
    html`Solo le destinazioni Speciale 1 e Speciale 2 vendono formule: con questa, <b>${nome}</b> non si paga più a persona, ma piatto per piatto.`,
    html`Only the stations Special 1 and Special 2 sell set menus: with this one <b>${nome}</b> is no longer paid per person, but dish by dish.`,
  );

const withoutFormula = (free: string[]) =>
  spoken(
    html`Questi piatti non hanno un prezzo: senza formula, chi li ordina non li paga. <b>${free.join(', ')}</b>`,
    html`These dishes have no price: without the set menu, whoever orders them pays nothing. <b>${free.join(', ')}</b>`,
  );
