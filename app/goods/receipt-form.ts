import { html, render } from 'lit-html';
import { element, field, refill } from '../ground/page';
import { stay } from '../ground/state';
import { text } from '../shell/dictionary';
import { typedNumber } from '../shell/numbers';
import { CART_ITEMS, updateCartInputUI } from './cart';
import type { VehicleCheck, VisualCheck } from './receipt-record';
import { CONFIG_MERCI, merciLoaded } from './receipt-settings-record';

const CELLS = ['vehicle-temp-frozen', 'vehicle-temp-fresh'];

/** The stay in a store in which the form was last used: what was typed in one store is not saved in the next. */
let formOf = stay;

/** Offers what the store's settings say, and begins an empty delivery. What was typed about the lorry stays. */
export function initMerciUI() {
  if (formOf !== stay) emptyInputs();
  formOf = stay;
  const { suppliers, types, checks } = CONFIG_MERCI.value;
  const names = types.map(({ name }, position) => [String(position), name] as const);
  refill(
    'cart-supplier',
    [['', `-- ${text('js_scegli_fornitore')} --`], ...suppliers.map((name) => [name, name] as const)],
    '',
  );
  refill('cart-type', [['', `-- ${text('js_tipologia')} --`], ...names], '');
  updateCartInputUI();
  render(
    merciLoaded.value
      ? checks.map(checkSwitch)
      : html`<p class="muted">${text('merci_caricamento_controlli')}</p>`,
    element('merci-checks')!,
  );
  for (const box of checkBoxes()) box.checked = true;
  CART_ITEMS.value = [];
}

const checkSwitch = (name: string) => html`
  <label class="switch"><span>${name}</span><input type="checkbox" value=${name} /></label>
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

function emptyInputs() {
  for (const id of ['merci-ddt', 'merci-bi', 'cart-add-temp', 'cart-add-lot', ...CELLS]) field(id).value = '';
  field('vehicle-check').checked = true;
  toggleVehicleUI();
}

/** Begins anew, with empty fields. */
export function resetMerciForm() {
  emptyInputs();
  initMerciUI();
}
