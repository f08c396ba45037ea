import { html } from 'lit-html';
import { forgetPaymentOutcome, paymentOutcome } from './address';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { lastIsPaid } from './own-checkouts';

/** Tells the guest who comes back from an online payment how it has ended. */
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
  if (paymentOutcome === 'completato') lastIsPaid();
  forgetPaymentOutcome();
  setTimeout(tell, 1000);
}
