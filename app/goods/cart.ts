import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { typedNumber } from '../ground/numbers';
import { element, emptyFields, field } from '../ground/page';
import { perStore } from '../ground/state';
import { type Message, showCustomAlert } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { closeKeypad } from '../shell/keypad';
import { isMistypedTemperature } from '../shell/mistyped';
import { needsKeypad } from '../shell/typing';
import { isColdEnough } from './compliance';
import type { ReceiptLine } from './receipt-record';
import { CONFIG_MERCI } from './receipt-settings-record';

/** The products of the delivery that the user is entering. */
export const CART_ITEMS = perStore<ReceiptLine[]>(() => []);

const chosenType = () => CONFIG_MERCI.value.types[Number(field('cart-type').value || -1)];

/** Adapts the temperature field to the chosen type of product. */
export function updateCartInputUI() {
  const type = chosenType();
  const temperature = field('cart-add-temp');
  temperature.disabled = type?.noTemp === true;
  temperature.placeholder = type ? `${text('js_max')} ${type.max ?? ''}°C` : '°C';
  if (!type?.noTemp) return;
  temperature.value = '';
  temperature.placeholder = text('js_no_temp');
}

/**
 * Runs when the user has chosen the type of product. If the device uses the on-screen keypad, opens it for the
 * temperature.
 */
export function typeChosen() {
  updateCartInputUI();
  if (needsKeypad()) field('cart-add-temp').focus();
}

/** Whether the user has typed a temperature or a lot number, but not added the product yet. */
export const isProductBegun = () =>
  Boolean(field('cart-add-temp').value.trim() || field('cart-add-lot').value.trim());

const DOUBLE_TAP_TIME = 500;
let lastPressedAt = Number.NEGATIVE_INFINITY;

/**
 * Adds the typed product to the delivery. Ignores a double tap's second tap, unless a temperature or lot number is
 * typed.
 */
export function addPressed({ timeStamp }: Event) {
  const isSecondTap = timeStamp - lastPressedAt < DOUBLE_TAP_TIME;
  lastPressedAt = timeStamp;
  if (isProductBegun() || !isSecondTap) addToCart();
}

/**
 * Adds the typed product, and checks its temperature. If a field is missing or wrong, tells the user and returns
 * `false`.
 */
export function addToCart(): boolean {
  const type = chosenType();
  if (!type) return ask('cart-type', text('js_err_sel_tipologia'), text('js_attenzione'));
  const { name, max, noTemp } = type;
  const temperature = noTemp ? null : typedNumber(field('cart-add-temp').value);
  if (!noTemp && temperature === null)
    return ask('cart-add-temp', text('js_err_ins_temp'), text('js_dati_mancanti'));
  if (!noTemp && isMistypedTemperature('cart-add-temp')) return false;
  const line: ReceiptLine = {
    typeName: name || text('js_sconosciuto'),
    temp: temperature,
    isNoTemp: noTemp,
    lotto: field('cart-add-lot').value.trim(),
    compliant: isColdEnough(temperature, max),
    limitRef: max,
  };
  CART_ITEMS.value = [...CART_ITEMS.value, line];
  emptyFields(document.querySelector('.cart-entry')!, ['cart-type']);
  closeKeypad();
  return true;
}

function ask(missing: string, question: Message, title: string) {
  showCustomAlert(question, title).then(() => field(missing).focus());
  return false;
}

export function emptyCart() {
  CART_ITEMS.value = [];
}

/** Whether the temperature limit that a product was checked against is still the current one. */
const isLimitCurrent = ({ typeName, limitRef, isNoTemp }: ReceiptLine) =>
  CONFIG_MERCI.value.types.some(
    ({ name, max, noTemp }) =>
      (name || text('js_sconosciuto')) === typeName && Object.is(max, limitRef) && noTemp === isNoTemp,
  );

/** Removes all entered products if one was checked against a temperature limit that has changed since. */
export function dropOutdatedCart() {
  if (!CART_ITEMS.value.every(isLimitCurrent)) emptyCart();
}

export function removeFromCart(position: number) {
  CART_ITEMS.value = CART_ITEMS.value.toSpliced(position, 1);
}

export function renderCart() {
  const lines = CART_ITEMS.value;
  render(
    lines.length
      ? html`<ul class="records">${repeat(lines, (line) => line, cartLine)}</ul>`
      : html`<p class="empty">${text('js_nessun_prodotto')}</p>`,
    element('cart-list')!,
  );
}

const cartLine = ({ typeName, temp, lotto, compliant }: ReceiptLine, position: number) => html`
  <li class="cart-line ${compliant ? 'ok' : 'bad'}">
    <p class="record-name"><strong>${typeName}</strong>${lotto ? ` - ${lotto}` : nothing}</p>
    <p class="record-value">${temp === null ? text('js_no_temp') : `${temp}°C`}</p>
    ${compliant ? nothing : html`<p class="record-origin">⚠️ ${text('js_fuori_tolleranza')}</p>`}
    <button type="button" class="btn btn-quiet" aria-label="${text('js_elimina_btn')}: ${typeName}" @click=${() => removeFromCart(position)}>
      ❌ ${text('js_elimina_btn')}
    </button>
  </li>
`;
