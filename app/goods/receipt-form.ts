import { html, render } from 'lit-html';
import { typedNumber } from '../ground/numbers';
import { element, emptyFields, field, refill } from '../ground/page';
import { stay } from '../ground/state';
import { text } from '../shell/dictionary';
import { workingDay } from '../workflow/working-day';
import { beginCart, keepCartTrue, updateCartInputUI } from './cart';
import type { VehicleCheck, VisualCheck } from './receipt-record';
import { CONFIG_MERCI, merciLoaded, type ProductType } from './receipt-settings-record';

export const CELLS = ['vehicle-temp-frozen', 'vehicle-temp-fresh'];

/** When the form was last used: what was typed in one store, or yesterday, is not saved in the next. */
let used = { stay, day: '' };

/** Offers what the store's settings say. A delivery that is being entered goes on, wherever one has looked meanwhile. */
export function initMerciUI() {
  const day = workingDay();
  if (used.stay !== stay || used.day !== day) emptyForm();
  used = { stay, day };
  const { suppliers, types, checks } = CONFIG_MERCI.value;
  refill('cart-supplier', [
    ['', `-- ${text('js_scegli_fornitore')} --`],
    ...suppliers.map((name) => [name, name] as const),
  ]);
  offerTypes(types);
  updateCartInputUI();
  const before = visualChecks();
  render(
    merciLoaded.value
      ? checks.map(checkSwitch)
      : html`<p class="muted">${text('merci_caricamento_controlli')}</p>`,
    element('merci-checks')!,
  );
  for (const box of checkBoxes()) {
    // Two checks may have the same name: the first is the first of before.
    const place = before.findIndex(({ name }) => name === box.value);
    box.checked = place < 0 || before.splice(place, 1)[0]!.checked;
  }
  keepCartTrue();
}

/** A type is chosen by its place among the others, which may have moved. */
function offerTypes(types: ProductType[]) {
  const chosen = field<HTMLSelectElement>('cart-type').selectedOptions[0];
  const names = types.map(({ name }, position) => [String(position), name] as const);
  const isThere = names.some(([position, name]) => position === chosen?.value && name === chosen.text);
  refill('cart-type', [['', `-- ${text('js_tipologia')} --`], ...names], isThere ? chosen!.value : '');
}

const checkSwitch = (name: string) => html`
  <label class="switch"><span>${name}</span><input type="checkbox" value=${name} checked /></label>
`;

const checkBoxes = () => element('merci-checks')!.querySelectorAll('input');

/** What was seen of the delivery, in the order of the form. */
export const visualChecks = (): VisualCheck[] =>
  [...checkBoxes()].map(({ value, checked }) => ({ name: value, checked }));

/** What was measured in the lorry; where it was not looked at, nothing. */
export function vehicleCheck(): VehicleCheck {
  const controllato = field('vehicle-check').checked;
  const [temp_gelo, temp_fresco] = CELLS.map((cell) => (controllato ? typedNumber(field(cell).value) : null));
  return { controllato, temp_gelo: temp_gelo!, temp_fresco: temp_fresco! };
}

/** Takes temperatures of the lorry only where somebody looks at it. */
export function toggleVehicleUI() {
  const isChecked = field('vehicle-check').checked;
  for (const cell of CELLS.map((id) => field(id))) {
    cell.disabled = !isChecked;
    if (!isChecked) cell.value = '';
  }
}

/** Makes room for the next delivery. */
export function emptyForm() {
  emptyFields(document.querySelector('.receiving')!);
  toggleVehicleUI();
  updateCartInputUI();
  beginCart();
}

/** Begins anew, with empty fields. */
export function resetMerciForm() {
  emptyForm();
  initMerciUI();
}
