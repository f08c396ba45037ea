/*
 * Asks for a stock limit before taking a product into use, and for consent before dropping it; the
 * record is written after the answer.
 */
import { state } from '../ground/state';
import { showCustomConfirm, showNumberPrompt } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { dropChemical, useChemical } from './chemical-record';

/** Adds a product of the catalogue to the store whose documents are open, or removes it. */
export async function toggleSDSInLocale(id: string, isAdding: boolean) {
  const store = state.currentDocLocale;
  if (!store) return;
  if (isAdding) {
    const stock = await showNumberPrompt(
      text('js_num_max_pezzi'),
      text('js_es_3'),
      text('js_imposta_scorta_pz'),
      '📦',
    );
    // Null leaves everything unchanged, but an empty answer counts: " 3 " is saved as "3", "" as
    // "N/D".
    if (stock !== null) await save({ write: () => useChemical(store, id, stock.trim() || 'N/D') });
  } else if (await showCustomConfirm(text('js_rimuovere_prodotto'), text('js_conferma_rimozione')))
    await save({ write: () => dropChemical(store, id) });
}
