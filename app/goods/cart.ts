import { html, nothing, render } from 'lit-html';
import { element, field } from '../ground/page';
import { perStore } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { closeKeypad } from '../shell/keypad';
import { typedNumber } from '../shell/numbers';
import { rowButton } from '../shell/row-button';
import { needsKeypad } from '../shell/typing';
import { isColdEnough } from './compliance';
import type { ReceiptLine } from './receipt-record';
import { CONFIG_MERCI } from './receipt-settings-record';

/** The products of the delivery that is being entered. */
export const CART_ITEMS = perStore<ReceiptLine[]>(() => []);

const chosenType = () => CONFIG_MERCI.value.types[Number(field('cart-type').value || -1)];

/** Asks for the temperature that the chosen type has, or for none. */
export function updateCartInputUI() {
  const type = chosenType();
  const temperature = field('cart-add-temp');
  temperature.disabled = type?.noTemp === true;
  temperature.placeholder = type ? `${text('js_max')} ${type.max ?? ''}°C` : '°C';
  if (!type?.noTemp) return;
  temperature.value = '';
  temperature.placeholder = text('js_no_temp');
}

/** Where figures are typed on the screen, they come up with the type: one touch less for each product. */
export function typeChosen() {
  updateCartInputUI();
  if (needsKeypad()) field('cart-add-temp').focus();
}

/** Adds a product to the delivery, judged at once. */
export function addToCart() {
  const type = chosenType();
  if (!type) return showCustomAlert(text('js_err_sel_tipologia'), text('js_attenzione'));
  const { name, max, noTemp } = type;
  const [typed, lot] = [field('cart-add-temp'), field('cart-add-lot')];
  const temperature = noTemp ? null : typedNumber(typed.value);
  if (!noTemp && temperature === null)
    return showCustomAlert(text('js_err_ins_temp'), text('js_dati_mancanti'));
  const line: ReceiptLine = {
    typeName: name || text('js_sconosciuto'),
    temp: temperature,
    isNoTemp: noTemp,
    lotto: lot.value.trim(),
    compliant: isColdEnough(temperature, max),
    limitRef: max,
  };
  CART_ITEMS.value = [...CART_ITEMS.value, line];
  typed.value = '';
  lot.value = '';
  closeKeypad();
}

export function removeFromCart(position: number) {
  CART_ITEMS.value = CART_ITEMS.value.toSpliced(position, 1);
}

export function renderCart() {
  const lines = CART_ITEMS.value;
  render(
    lines.length
      ? html`<ul class="records">${lines.map(cartLine)}</ul>`
      : html`<p class="empty">${text('js_nessun_prodotto')}</p>`,
    element('cart-list')!,
  );
}

const cartLine = ({ typeName, temp, lotto, compliant }: ReceiptLine, position: number) => html`
  <li class="cart-line ${compliant ? 'ok' : 'bad'}">
    <p class="record-name"><strong>${typeName}</strong>${lotto ? ` - ${lotto}` : nothing}</p>
    <p class="record-value">${temp === null ? text('js_no_temp') : `${temp}°C`}</p>
    ${compliant ? nothing : html`<p class="record-origin">⚠️ ${text('js_fuori_tolleranza')}</p>`}
    ${rowButton('❌', text('js_elimina_btn'), typeName, () => removeFromCart(position))}
  </li>
`;
