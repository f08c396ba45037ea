import { html, render, type TemplateResult } from 'lit-html';
import { typedWhole } from '../ground/numbers';
import { element, field, write } from '../ground/page';
import { label, spoken, text } from '../shell/dictionary';
import { canReachPrinters } from '../shell/printer';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';

const WIZARD = 'label-wizard-modal';

/** The dialog that asks which label to print, and how many. */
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

/** Shows the wizard's next step. Sets the number of labels to 1. */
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

/** Warns that the cached shelf life may be longer than the current one. */
export const outdatedNote = () => html`
  <p class="notice warn">
    ⚠️
    ${spoken(
      'Le ultime modifiche delle durate non sono ancora arrivate: il prodotto può scadere prima.',
      'The latest shelf-life changes have not arrived yet: the product may expire sooner.',
    )}
  </p>
`;

/**
 * How to print labels. `ANDROID`: directly on the label printer, only in the Android app. `PC`: through the print
 * dialog.
 */
export type PrintMethod = 'ANDROID' | 'PC';

const QUANTITY = 'wizard-label-qty';
const MAX_LABELS = 50;

/** The wizard's last step: the number of labels, and how to print them. */
export const printControls = (print: (way: PrintMethod) => void, or: string) => html`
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

/** The typed number of labels, at least 1 and at most `MAX_LABELS`. */
export const printQuantity = () => withinBounds(typedQuantity());

export function changeLabelQty(change: number) {
  field(QUANTITY).value = String(withinBounds(typedQuantity() + change));
}

const typedQuantity = () => typedWhole(field(QUANTITY).value) || 1;

const withinBounds = (quantity: number) => Math.min(Math.max(quantity, 1), MAX_LABELS);
