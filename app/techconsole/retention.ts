import { html } from 'lit-html';
import { serverNow } from '../ground/clock';
import { operations } from '../ground/operations';
import { dateText } from '../shell/dates';
import { _resetSysModal, showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { deleteOldest } from './register-dump-record';

const YEARS_KEPT = 5;

/** Deletes records of the company's register that are more than five years old, the oldest first. */
export async function runGarbageCollector() {
  _resetSysModal();
  const cutOff = serverNow();
  cutOff.setUTCFullYear(cutOff.getUTCFullYear() - YEARS_KEPT);
  const question = html`⚠️ ${richText('js_gc_avviso', [dateText(cutOff)])}`;
  if (!(await showCustomConfirm(question, 'Garbage Collector', '🧹'))) return operations.openTechPanel();
  try {
    const searching = richText('js_ricerca_file_vecchi');
    const count = await whileBusy(deleteOldest(cutOff), searching, text('js_pulizia_corso'), '🧹');
    if (count)
      await showCustomAlert(html`✅ ${richText('js_gc_eliminati', [count])}`, text('js_pulizia_parziale'));
    else await showCustomAlert(html`✅ ${richText('js_gc_pulito')}`, text('js_pulizia_completa'));
  } catch (error) {
    await showFailure(text('js_errore_pulizia'), error);
  }
  operations.openTechPanel();
}
