import { element, refill } from '../ground/page';
import { text } from '../shell/dictionary';
import { offerSuppliers } from './product-form';
import { activeSuppliers, suppliers } from './supplier-record';

/** Updates the selects that offer the company's suppliers. */
export function populateSupplierDropdowns() {
  if (!suppliers.isRead) return;
  const names = activeSuppliers();
  offerSuppliers();
  offerNames('loc-merci-supp', ['', text('js_gp_opt_sel_master')], names);
  offerNames('filter-merci-supplier', ['ALL', text('js_tutti_fornitori')], names);
}

/** Offers these names in a select. The selected name stays selected if it is still offered. */
export function offerNames(id: string, first: [value: string, label: string], names: string[]) {
  const select = element<HTMLSelectElement>(id);
  const chosen = select?.value;
  refill(id, [first, ...names.map((name) => [name, name] as const)]);
  if (select && chosen) select.value = chosen;
}
