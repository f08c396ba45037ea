import { html, render, type TemplateResult } from 'lit-html';
import { typedWhole } from '../ground/numbers';
import { element, field, write } from '../ground/page';
import { label, spoken, text } from '../shell/dictionary';
import { canReachPrinters } from '../shell/printer';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';

const WIZARD = 'label-wizard-modal';

/** Where somebody says what to print, and how often. */
export const wizardSheet: Sheet = {
  id: WIZARD,
  heading: html`<span id="wizard-product-name"></span>`,
  content: html`
    <div id="wizard-content" class="stack"></div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet push" @click=${closeWizard}>❌ ${label('js_annulla_chiudi')}</button>
    </div>
  `,
};

/** Shows the next step. A number of labels that it asks for begins at one. */
export function showInWizard(title: string, content: TemplateResult) {
  write('wizard-product-name', title);
  render(content, element('wizard-content')!);
  const quantity = element<HTMLInputElement>(QUANTITY);
  if (quantity) quantity.value = '1';
  if (!element(WIZARD)!.checkVisibility()) openSheet(WIZARD);
}

export function closeWizard() {
  closeSheet(WIZARD);
}

/** What a device remembers from before may be longer than what holds now. */
export const awaitedNote = () => html`
  <p class="notice warn">
    ⚠️
    ${spoken(
      'Le ultime modifiche delle durate non sono ancora arrivate: il prodotto può scadere prima.',
      'The latest shelf-life changes have not arrived yet: the product may expire sooner.',
    )}
  </p>
`;

/** Directly to the label printer, which the Android shell reaches, or through the print dialog of the device. */
export type Way = 'ANDROID' | 'PC';

const QUANTITY = 'wizard-label-qty';
const MOST = 50;

/** The end of each way through the wizard: how many labels, and how they get onto paper. */
export const printControls = (print: (way: Way) => void, or: string) => html`
  <div class="label-quantity">
    <label for=${QUANTITY}>${text('js_quantita')}</label>
    <button type="button" class="btn btn-quiet btn-icon" aria-label="-1" @click=${() => changeLabelQty(-1)}>-</button>
    <input id=${QUANTITY} type="text" autocomplete="off" inputmode="numeric" />
    <button type="button" class="btn btn-quiet btn-icon" aria-label="+1" @click=${() => changeLabelQty(1)}>+</button>
  </div>
  <div class="label-ways">
    <button type="button" class="btn ${canReachPrinters() ? '' : 'btn-quiet'}" @click=${() => print('ANDROID')}>
      📱 STAMPA DA MOBILE (Diretta Wi-Fi)
    </button>
    <span class="muted small">${or}</span>
    <button type="button" class="btn ${canReachPrinters() ? 'btn-quiet' : ''}" @click=${() => print('PC')}>
      💻 STAMPA DA PC (Kiosk)
    </button>
  </div>
`;

/** The number of labels that somebody wants, however it was typed. */
export const printQuantity = () => withinBounds(typedQuantity());

export function changeLabelQty(change: number) {
  field(QUANTITY).value = String(withinBounds(typedQuantity() + change));
}

const typedQuantity = () => typedWhole(field(QUANTITY).value) || 1;

const withinBounds = (quantity: number) => Math.min(Math.max(quantity, 1), MOST);
