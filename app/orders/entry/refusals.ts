import { html, type TemplateResult } from 'lit-html';
import type { FormulaIsFull, FormulaState } from '../../ordering/formulas';
import { type Dish, stockOf } from '../../ordering/menu';
import type { ChangedTwice } from '../../ordering/sending';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';

/** Shows why the waiter cannot add a dish, or send the order. */
function refuse(message: TemplateResult, title: string, icon: string): false {
  showCustomAlert(message, title, icon);
  return false;
}

export const refuseSoldOut = () =>
  refuse(
    spoken(
      html`Spiacenti, il piatto è attualmente esaurito.`,
      html`Sorry, this dish is sold out at the moment.`,
    ),
    spoken('Prodotto Non Disponibile', 'Not available'),
    '🛑',
  );

/** Refuses a dish or an extra with an unreadable price: it would be free. */
export const refuseUnpriced = (name: string) =>
  refuse(
    spoken(
      html`Il prezzo di <strong>${name}</strong> non si può leggere. Correggilo in "Menu", poi aggiungilo.`,
      html`The price of <strong>${name}</strong> cannot be read. Correct it in "Menu", then add it.`,
    ),
    spoken('Prezzo Illeggibile', 'Unreadable price'),
    '⚠️',
  );

/** Refuses a formula dish as a takeaway: it has no price of its own, and would be free. */
export const refuseFormulaDish = (name: string) =>
  refuse(
    spoken(
      html`<strong>${name}</strong> fa parte di una formula e da solo non ha prezzo: da asporto sarebbe gratis. Scrivi il prezzo in "Menu", poi aggiungilo.`,
      html`<strong>${name}</strong> belongs to a set menu and has no price of its own: as a takeaway it would be free. Enter its price in "Menu", then add it.`,
    ),
    spoken('Senza prezzo', 'No price'),
    '⚠️',
  );

export function refuseLowStock(dish: Dish) {
  const left = stockOf(dish);
  return refuse(
    spoken(
      html`Attenzione, la cucina ha solo ${left} porzioni disponibili per questo piatto!`,
      html`The kitchen has only ${left} of this dish left!`,
    ),
    spoken('Scorte Limitate', 'Limited stock'),
    '⚠️',
  );
}

export const refuseRound = () =>
  refuse(
    spoken(
      html`Attendi che il giro precedente di questa formula sia contrassegnato come CONSEGNATO.`,
      html`Wait until the previous round of this set menu has been picked up.`,
    ),
    spoken('Giro in Corso', 'Round under way'),
    '⏳',
  );

export const refuseDrinks = ({ postiEffettivi: seats }: FormulaState) =>
  refuse(
    spoken(
      html`Limite bevande incluse raggiunto (${seats} coperti assegnati a questa formula).`,
      html`No more drinks are included (covers with this set menu: ${seats}).`,
    ),
    spoken('Limite Bevande 1° Giro', 'Drinks of the 1st round'),
    '🍹',
  );

export const refuseFood = ({ postiEffettivi: seats }: FormulaState) =>
  refuse(
    spoken(
      html`Questa formula è attiva per ${seats} ${seats === 1 ? 'coperto' : 'coperti'} (puoi aumentarli da + se restano coperti liberi al tavolo).`,
      html`This set menu is active for ${seats} ${seats === 1 ? 'cover' : 'covers'} (add more with + if covers are left at the table).`,
    ),
    spoken('Limite Formula', 'Set menu limit'),
    '⭐',
  );

export const refuseLine = ({ nome, postiEffettivi: seats }: FormulaState, isDrink: boolean) =>
  isDrink
    ? refuse(
        spoken(
          html`Limite di ${seats} bevande incluse raggiunto per ${nome}.`,
          html`The included drinks of ${nome} (${seats}) are all ordered.`,
        ),
        spoken('Limite Bevande', 'Drinks limit'),
        '🍹',
      )
    : refuse(
        spoken(
          html`Limite di ${seats} piatti raggiunto per ${nome}.`,
          html`The dishes of this round of ${nome} (${seats}) are all ordered.`,
        ),
        spoken('Limite Formula', 'Set menu limit'),
        '⭐',
      );

/**
 * Tells the waiter that a formula has too few seats: others have ordered from it meanwhile, or the table has too few
 * guests.
 */
export function refuseFullFormula({ formula, part, left, covers }: FormulaIsFull) {
  const why =
    covers === undefined
      ? spoken(
          `Nel frattempo il tavolo ha ordinato altro da ${formula}`,
          `Meanwhile the table has ordered more of ${formula}`,
        )
      : spoken(
          `Coperti del tavolo, per tutte le formule: ${covers}. ${formula}`,
          `Covers at the table, for all set menus: ${covers}. ${formula}`,
        );
  return part === 'food'
    ? refuse(
        spoken(
          html`${why}: piatti rimasti per questo giro: ${left}. Aumenta i coperti o riduci la quantità.`,
          html`${why}: dishes left in this round: ${left}. Add covers or reduce the quantity.`,
        ),
        spoken('Limite Formula', 'Set menu limit'),
        '⭐',
      )
    : refuse(
        spoken(
          html`${why}: bevande incluse rimaste: ${left}. Aumenta i coperti o riduci la quantità.`,
          html`${why}: included drinks left: ${left}. Add covers or reduce the quantity.`,
        ),
        spoken('Limite Bevande', 'Drinks limit'),
        '🍹',
      );
}

/**
 * Shown if somebody else has changed the same dish, or paid for it. If this change were sent, too, the dish could be
 * cooked and charged twice.
 */
export const refuseConflictingChange = ({ dish }: ChangedTwice) =>
  refuse(
    spoken(
      html`Nel frattempo qualcuno ha modificato o pagato "${dish}" di questo tavolo. Rimettilo com'era per inviare il resto, poi riapri il tavolo.`,
      html`Meanwhile somebody has changed or paid for "${dish}" at this table. Put it back as it was to send the rest, then open the table again.`,
    ),
    spoken('Piatto Già Modificato', 'Dish already changed'),
    '✋',
  );
