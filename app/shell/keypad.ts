import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import {
  canBeTypedInto,
  changeField,
  closePanel,
  drawPanel,
  type Field,
  listenToKeyboard,
  listenToKeys,
  needsKeypad,
  openPanel,
  showEnd,
  withoutLast,
} from './typing';
import './keys.css';

/** The on-screen keypad for measured values, on phones, tablets and kiosk devices. */

const READING = 'res-temp-input';

/** The fields that get the keypad by themselves; screens attach `openDynamicKP` to further ones. */
export const KEYPAD_FIELDS = [
  READING,
  'vehicle-temp-frozen',
  'vehicle-temp-fresh',
  'cart-add-temp',
  'res-termico-temp-start',
  'res-termico-minuti',
  'res-spa-cloro',
  'res-spa-ph',
  'res-spa-cloro-comb',
  'res-spa-torbidita',
  'res-spa-reintegro',
  'res-spa-bagnanti',
  'buffet-temp',
];

/** The field that the keypad types into. */
export let activeKeypadInput: Field | null = null;

const markup = html`
  <div id="virtual-keypad" class="overlay keys hidden" role="dialog" aria-modal="true" aria-labelledby="keypad-title" tabindex="-1">
  <section class="keys-numbers">
    <header>
      <h2><span aria-hidden="true">🔢</span> <span id="keypad-title" data-i18n="keypad_titolo">Inserimento Temperatura</span></h2>
      <button id="key-close" type="button" data-i18n="keypad_chiudi" @click=${closeKeypad}>CHIUDI X</button>
    </header>
    <div id="numpad-display" class="keys-line" role="status"></div>
    <div class="keys-grid">
      ${['7', '8', '9', '4', '5', '6', '1', '2', '3', '-', '0', '.'].map(
        (key) => html`<button type="button" data-key=${key}>${key}</button>`,
      )}
    </div>
    <div class="keys-row">
      <button type="button" data-key="DEL" data-i18n-label="js_elimina_btn">⌫</button>
      <button type="button" class="keys-done" data-i18n="keypad_conferma" @click=${closeKeypad}>CONFERMA OK</button>
    </div>
  </section>
  </div>
`;

export const keypad = {
  ready: start,
  outside: {
    openKeypad,
    openDynamicKP,
    closeKeypad,
    typeKey,
    updateNumpadPreview,
    get activeKeypadInput() {
      return activeKeypadInput;
    },
  },
} satisfies Subsystem;

/** Draws the keypad and lets its fields open it. */
function start() {
  drawPanel(markup);
  const panel = element('virtual-keypad')!;
  listenToKeys(panel, typeKey);
  listenToKeyboard(panel, (key) => typeKey(key === ',' ? '.' : key), closeKeypad);
  for (const kind of ['click', 'focusin']) {
    document.addEventListener(kind, (event) => {
      if (KEYPAD_FIELDS.includes((event.target as Element).id)) openDynamicKP(event);
    });
  }
}

/** Opens the keypad on the field of a click or focus event. */
export function openDynamicKP(event: Event) {
  openKeypad(event.target as Field);
}

export function openKeypad(field = element<HTMLInputElement>(READING) as Field | null) {
  if (!field || !canBeTypedInto(field) || !needsKeypad()) return;
  activeKeypadInput = field;
  typed = field.value;
  openPanel(element('virtual-keypad')!, field);
  updateNumpadPreview();
  // The panel covers the lower part of the page, which has made room for that.
  const whole = field.closest('.field, [data-seen-while-typing]') ?? field;
  whole.scrollIntoView({ behavior: 'smooth', block: 'start' });
}

export function closeKeypad() {
  closePanel(element('virtual-keypad')!);
  activeKeypadInput = null;
}

export function updateNumpadPreview() {
  if (activeKeypadInput) showEnd(element('numpad-display')!, contentOf(activeKeypadInput));
}

export function typeKey(key: string) {
  const field = activeKeypadInput;
  const value = field && afterKey(contentOf(field), key);
  if (value === null) return;
  typed = value;
  changeField(field!, isNumberField(field!) ? finished(value) : value);
  updateNumpadPreview();
  if (field!.id === READING) operations.checkCompliance();
}

// A number field holds finished numbers only and empties itself at "-" and "12.": what is typed is kept here.
let typed = '';
const isNumberField = (field: Field) => field.type === 'number';
const contentOf = (field: Field) => (isNumberField(field) ? typed : field.value);
const finished = (value: string) => value.replace(/^-$|\.$/, '');

/** A measured value after one more key, or `null` when the key makes no sense there. */
export function afterKey(value: string, key: string): string | null {
  if (key === 'DEL') return withoutLast(value);
  if (key === '-') return value ? null : '-';
  if (key === '.') return value.includes('.') ? null : `${value}.`;
  return /^\d$/.test(key) ? value + key : null;
}
