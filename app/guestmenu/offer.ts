import { type Category, isOffered } from '../ordering/menu';
import { takesGuestOrders } from '../ordering/service-options';
import { isModalitaTavoloQR } from './address';
import { excludedOf, NO_SHEET } from './allergens';
import { page } from './state';

/** Whether the guest can order here, from the own phone. */
export const canOrder = () => isModalitaTavoloQR() && takesGuestOrders(page.MD_PREFS);

export const isSelfOrdered = ({ abilitato_self_order }: Category) =>
  canOrder() && isOffered(abilitato_self_order);

/** What is known of a dish or an option. */
export const sheetOf = (id: string) => page.MD_CATALOGO_MAP.get(id) ?? NO_SHEET;

/** Whether a guest who must not eat something has to ask: nobody has declared what this holds. */
export const isToAsk = (id: string) =>
  page.ALLERGENI_ESCLUSI.size > 0 && page.areAllergensKnown && sheetOf(id).isUndeclared && !isExcluded(id);

/** What it holds of what the guest has excluded. Without a sheet nobody can say so. */
export const excludedIn = (id: string) => excludedOf(sheetOf(id), page.ALLERGENI_ESCLUSI);

export const isExcluded = (id: string) => excludedIn(id).length > 0;
