import { type Category, isOffered } from '../ordering/menu';
import { takesGuestOrders } from '../ordering/service-options';
import { isModalitaTavoloQR } from './address';
import { excludedOf, NO_SHEET } from './allergens';
import { page } from './state';

/** Whether the guest can order on this page. */
export const canOrder = () => isModalitaTavoloQR() && takesGuestOrders(page.MD_PREFS);

export const isSelfOrdered = ({ abilitato_self_order }: Category) =>
  canOrder() && isOffered(abilitato_self_order);

/** Allergen data of a dish or option. */
export const sheetOf = (id: string) => page.MD_CATALOGO_MAP.get(id) ?? NO_SHEET;

/** Whether guests who filter allergens must ask the staff: this dish has no declaration. */
export const isToAsk = (id: string) =>
  page.ALLERGENI_ESCLUSI.size > 0 && page.areAllergensKnown && sheetOf(id).isUndeclared && !isExcluded(id);

/** The guest's excluded allergens that it contains: none without a sheet. */
export const excludedIn = (id: string) => excludedOf(sheetOf(id), page.ALLERGENI_ESCLUSI);

export const isExcluded = (id: string) => excludedIn(id).length > 0;
