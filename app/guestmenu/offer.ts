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

/** Whether a guest who filters allergens must ask the staff about this dish, since its allergens are not declared. */
export const isToAsk = (id: string) =>
  page.ALLERGENI_ESCLUSI.size > 0 && page.areAllergensKnown && sheetOf(id).isUndeclared && !isExcluded(id);

/**
 * The guest's excluded allergens that a dish or option contains. An empty list does not mean that it is safe: its
 * allergen sheet may be missing.
 */
export const excludedIn = (id: string) => excludedOf(sheetOf(id), page.ALLERGENI_ESCLUSI);

export const isExcluded = (id: string) => excludedIn(id).length > 0;
