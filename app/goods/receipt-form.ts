import { html, render } from 'lit-html';
import { typedNumber } from '../ground/numbers';
import { element, emptyFields, field, refill } from '../ground/page';
import { stay } from '../ground/state';
import { text } from '../shell/dictionary';
import { workingDay } from '../workflow/working-day';
import { dropOutdatedCart, emptyCart, updateCartInputUI } from './cart';
import type { VehicleCheck, VisualCheck } from './receipt-record';
import { CONFIG_MERCI, merciLoaded, type ProductType } from './receipt-settings-record';

export const CELLS = ['vehicle-temp-frozen', 'vehicle-temp-fresh'];

/**
 * The day and the value of `stay` when the form was last shown. `stay` changes when the user enters or leaves a store.
 */
let lastUse = { stay, day: '' };

/**
 * Shows the form with the store's current suppliers, product types and checks. Empties it first on a new day, or if the
 * user has just entered the store.
 */
export function initMerciUI() {
  const day = workingDay();
  if (lastUse.stay !== stay || lastUse.day !== day) emptyForm();
  lastUse = { stay, day };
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
    // Two checks may have the same name. Match them by their order, so that each keeps its tick.
    const place = before.findIndex(({ name }) => name === box.value);
    box.checked = place < 0 || before.splice(place, 1)[0]!.checked;
  }
  dropOutdatedCart();
}

/** Offers the product types. The chosen one stays chosen if it is still at the same position. */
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

/** Returns the visual checks, and whether the user has ticked each. */
export const visualChecks = (): VisualCheck[] =>
  [...checkBoxes()].map(({ value, checked }) => ({ name: value, checked }));

/** Returns the temperatures of the lorry. They are `null` if the user has not checked them. */
export function vehicleCheck(): VehicleCheck {
  const controllato = field('vehicle-check').checked;
  const [temp_gelo, temp_fresco] = CELLS.map((cell) => (controllato ? typedNumber(field(cell).value) : null));
  return { controllato, temp_gelo: temp_gelo!, temp_fresco: temp_fresco! };
}

/** Disables and empties the lorry's temperature fields if the user has switched its check off. */
export function toggleVehicleUI() {
  const isChecked = field('vehicle-check').checked;
  for (const cell of CELLS.map((id) => field(id))) {
    cell.disabled = !isChecked;
    if (!isChecked) cell.value = '';
  }
}

export function emptyForm() {
  emptyFields(document.querySelector('.receiving')!);
  toggleVehicleUI();
  updateCartInputUI();
  emptyCart();
}

export function resetMerciForm() {
  emptyForm();
  initMerciUI();
}
