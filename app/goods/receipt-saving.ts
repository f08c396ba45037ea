import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { element, isDisplayed } from '../ground/page';
import { stay } from '../ground/state';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { locked } from '../shell/locked';
import { save } from '../shell/saving';
import { emptyForm } from './receipt-form';
import { addReceipt, type GoodsReceipt } from './receipt-record';
import { loadMerciToday } from './todays-receipts';

/** Saves a delivery and empties the form. Returns whether it was saved. */
export async function executeFinalCartSave(receipt: GoodsReceipt): Promise<boolean> {
  const mine = stay;
  const saved = await locked(document.querySelector<HTMLElement>('.receiving')!, () =>
    save({
      button: 'btn-save-merci',
      says: text('js_salvataggio'),
      write: () => addReceipt(receipt),
      failed: (error) => showFailure(`${text('js_errore')}: `, error, text('js_errore_salvataggio')),
    }),
  );
  labelButton('js_reg_tutto');
  if (!saved) return false;
  showCustomAlert(html`✅ ${text('js_registrato')}`, text('js_successo'));
  if (mine === stay) {
    emptyForm();
    loadMerciToday();
    // Scroll up to the supplier, where the next delivery begins.
    if (isDisplayed('cart-supplier')) document.querySelector('.app-workspace')?.scrollTo(0, 0);
  }
  operations.loadParkDashboard();
  return true;
}

function labelButton(key: 'js_reg_tutto') {
  const words = element('btn-save-merci')!.querySelector<HTMLElement>('[data-i18n]')!;
  words.dataset.i18n = key;
  words.textContent = text(key);
}
