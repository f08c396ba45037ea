import { element, refill } from '../ground/page';
import { text } from '../shell/dictionary';
import { offerSuppliers } from './product-form';
import { activeSuppliers, suppliers } from './supplier-record';

/**
 * Offers the group's active suppliers wherever one is chosen. What was chosen and is offered no longer leaves no choice; a product keeps
 * the one that it has.
 */
export function populateSupplierDropdowns() {
  if (!suppliers.isRead) return;
  const names = activeSuppliers();
  offerSuppliers();
  offer('loc-merci-supp', ['', text('js_gp_opt_sel_master')], names);
  offer('filter-merci-supplier', ['ALL', text('js_tutti_fornitori')], names);
}

/** Offers names after a first option. */
export function offer(id: string, first: [value: string, label: string], names: string[]) {
  const select = element<HTMLSelectElement>(id);
  const chosen = select?.value;
  refill(id, [first, ...names.map((name) => [name, name] as const)]);
  if (select && chosen) select.value = chosen;
}
