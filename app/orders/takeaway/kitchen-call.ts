import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import { showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { changeOrder } from '../order-record';

/** Tells the kitchen that a customer has come. */
export async function chiamaAsportoVeloce(id: string) {
  const store = openStore();
  if (!store) return;
  try {
    await changeOrder(store, id, () => ({ forza_chiamata_asporto: true }));
  } catch (error) {
    console.warn(error);
    return showFailure(text('js_errore'), error);
  }
  showPassingAlert(
    spoken(
      html`La cucina è stata avvisata che il cliente è arrivato!`,
      html`The kitchen knows now that the customer is here!`,
    ),
    spoken('Avviso Inviato', 'Kitchen told'),
    '🔔',
  );
}
