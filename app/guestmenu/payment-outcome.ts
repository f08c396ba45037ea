import { html } from 'lit-html';
import { forgetPaymentOutcome, paymentOutcome } from './address';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { markLastAsPaid } from './own-checkouts';

/** Shows the result when the guest returns from an online payment. */
export function tellPaymentOutcome() {
  const notices: Record<string, () => void> = {
    completato: () =>
      mostraAvvisoZelu(
        html`Il pagamento online è andato a buon fine. Il tuo tavolo risulta saldato e la cassa ha ricevuto la notifica.<br /><br /><strong>Grazie e buon appetito!</strong>`,
        'Pagamento Ricevuto!',
        '✅',
      ),
    annullato: () =>
      mostraAvvisoZelu(
        "Il pagamento è stato annullato. Potrai riprovare dal bottone 'Il tuo Conto' o pagare in cassa.",
        'Pagamento Annullato',
        '⚠️',
        COLOURS.limit,
      ),
  };
  const tell = notices[paymentOutcome ?? ''];
  if (!tell) return;
  if (paymentOutcome === 'completato') markLastAsPaid();
  forgetPaymentOutcome();
  setTimeout(tell, 1000);
}
