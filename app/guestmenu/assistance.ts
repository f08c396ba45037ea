import { html } from 'lit-html';
import { CURRENT_LOCALE, TAVOLO_QR } from './address';
import { live } from './lazy-live';
import { COLOURS, mostraAvvisoZelu, openLayer } from './notice';
import { page } from './state';

/** Lets the guest call a waiter, or ask for the bill. */
export function apriMenuChiamataCameriere() {
  if (!page.COMANDA_TAVOLO_ESISTENTE)
    return mostraAvvisoZelu(
      'Questa funzione è attiva non appena il tuo tavolo ha un ordine aperto.',
      'Tavolo Non Attivo',
      'ℹ️',
      COLOURS.information,
    );
  const ask = (kind?: 'servizio' | 'conto') => () => {
    layer.remove();
    if (kind) inviaRichiestaCameriere(kind);
  };
  const layer = openLayer(html`
    <div class="notice" role="dialog" aria-modal="true" aria-labelledby="assistance-title" style="--colour: ${COLOURS.staff}">
      <p class="notice-icon" aria-hidden="true">🙋<i>♂️</i></p>
      <h2 id="assistance-title">Assistenza al Tavolo ${TAVOLO_QR}</h2>
      <p>Cosa desideri richiedere al personale di sala?</p>
      <button id="btn-req-cameriere" class="main-button" type="button" @click=${ask('servizio')}>👋 Chiama un Cameriere</button>
      <button id="btn-req-conto" class="main-button" type="button" @click=${ask('conto')}>💳 Chiedi il Conto al Tavolo</button>
      <button id="btn-close-req-servizio" class="quiet-button" type="button" @click=${ask()}>Annulla</button>
    </div>
  `);
}

export async function inviaRichiestaCameriere(kind: 'servizio' | 'conto') {
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  if (!order) return;
  try {
    await (await live()).askStaff(CURRENT_LOCALE, order.id, kind);
    mostraAvvisoZelu(
      kind === 'conto'
        ? 'Abbiamo avvisato la sala che desideri il conto al tavolo!'
        : 'Un cameriere ha ricevuto la chiamata e arriverà al tuo tavolo a breve!',
      'Richiesta Inviata!',
      '🔔',
      COLOURS.staff,
    );
  } catch (error) {
    console.warn(error);
    mostraAvvisoZelu('Impossibile inviare la chiamata. Riprova.', 'Errore', '❌', COLOURS.error);
  }
}
