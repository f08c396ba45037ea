import { html, type TemplateResult } from 'lit-html';
import { operations } from '../../ground/operations';
import { field, show } from '../../ground/page';
import { openStore } from '../../ground/state';
import type { ServiceOptions } from '../../ordering/service-options';
import { showCustomAlert } from '../../shell/dialogs';
import { save } from '../../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { openConfiguraTavoli } from '../room/rooms-editor';
import { type EnteredOptions, objectionTo, optionsToStore } from './entered-options';
import { CONFIG_COMANDE_PREFS, changeOptions } from './options-record';
import './options.css';

const DIALOG = 'modal-comande-opzioni';

/** The switches by the option that each sets. */
const SWITCHES = [
  'menu_digitale_attivo',
  'self_order_attivo',
  'richiedi_apertura_tavolo',
  'pay_cassa',
  'pay_stripe',
  'torna_sito_attivo',
] as const satisfies readonly (keyof ServiceOptions)[];

const TEXTS = ['metodo', 'timeout', 'costo_coperto', 'stripe_pk', 'torna_sito_url'] as const;

const toggle = (option: (typeof SWITCHES)[number], name: unknown, help?: string) => html`
  <label class="switch">
    <span>${name} ${help && html`<small>${help}</small>`}</span>
    <input id="option-${option}" type="checkbox" @change=${toggleOpzioniMenuDigitale} />
  </label>
`;

const section = (heading: string, help: string, content: TemplateResult) => html`
  <section class="card stack">
    <header>
      <h3>${heading}</h3>
      <p class="muted small">${help}</p>
    </header>
    ${content}
  </section>
`;

const guests = html`
  ${toggle('menu_digitale_attivo', html`Menu Digitale`)}
  <div id="options-guests" class="stack">
    ${toggle(
      'self_order_attivo',
      '🛒 Abilita Ordine dal Tavolo (Self-Order)',
      "Il cliente può inviare l'ordine direttamente dallo smartphone.",
    )}
    ${toggle(
      'richiedi_apertura_tavolo',
      '🔒 Richiedi apertura tavolo dallo Staff',
      'Il cliente può ordinare da QR solo dopo che il cameriere ha aperto il tavolo coi coperti.',
    )}
    <fieldset id="options-payments" class="options-part">
      <legend>💳 Metodi di pagamento consentiti al tavolo:</legend>
      ${toggle('pay_cassa', '💶 Paga alla Cassa (Ordina ora, paga a fine pasto)')}
      ${toggle('pay_stripe', '💳 Pagamento Online con Stripe (Carta, Apple/Google Pay, Satispay)')}
      <label id="options-key" class="field">
        <span>Chiave pubblicabile</span>
        <input id="option-stripe_pk" type="text" autocomplete="off" spellcheck="false" placeholder="pk_live_..." />
      </label>
    </fieldset>
    ${toggle(
      'torna_sito_attivo',
      '🌐 Bottone "Torna al Sito"',
      "Mostra nell'intestazione del Menu Digitale un tasto per tornare al sito web del locale.",
    )}
    <label id="options-site" class="field">
      <span>URL Sito Web del Locale</span>
      <input id="option-torna_sito_url" type="url" autocomplete="off" placeholder="https://www.ristorante.it" />
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => operations.stampaQRTavoli()}>🖨️ Stampa QR Code Tavoli</button>
      <button type="button" class="btn btn-quiet" @click=${() => operations.apriAnteprimaMenuDigitale()}>👁️ Anteprima</button>
      <button type="button" class="btn btn-quiet" @click=${() => operations.apriAnteprimaMenuNoQR()}>🌐 Anteprima No QR</button>
    </div>
  </div>
`;

const readyDishes = html`
  <select id="option-metodo" aria-label="Spegnimento Avviso Ritiro in Sala" @change=${toggleComandeTimeout}>
    <option value="manuale">👆 Manuale (Entra nel tavolo e clicca Ritira)</option>
    <option value="rapido">⚡ Rapido (Tasto ✔️ al volo sulla mappa)</option>
    <option value="automatico">⏱️ Automatico (Si spegne da solo a tempo)</option>
  </select>
  <label id="options-timeout" class="field">
    <span>Tempo di lampeggio (secondi):</span>
    <input id="option-timeout" type="number" inputmode="numeric" min="30" />
    <small>
      Il tavolo smetterà di lampeggiare in automatico dopo i secondi impostati, senza alcun tocco da parte del
      cameriere.
    </small>
  </label>
`;

/** How the store serves its tables, and the ways to its menu and its rooms. */
export const optionsSheet: Sheet = {
  id: DIALOG,
  heading: html`⚙️ Opzioni Servizio al Tavolo`,
  content: html`
    <div class="options-ways">
      <button type="button" class="tile" @click=${() => leaveFor(operations.openConfiguraProdotti)}>🍔 <b>Menu</b></button>
      <button type="button" class="tile" @click=${() => leaveFor(openConfiguraTavoli)}>🍽️ <b>Sale</b></button>
    </div>
    ${section(
      '🍽️ Costo Coperto (€)',
      'Imposta il costo unitario che verrà moltiplicato per il numero di persone al tavolo.',
      html`
        <label class="options-euros">€
          <input id="option-costo_coperto" type="text" inputmode="decimal" autocomplete="off" aria-label="Costo Coperto" />
        </label>
      `,
    )}
    ${section(
      '📱 Menu Digitale & QR Code',
      'Consenti ai clienti di consultare il menu e gli allergeni inquadrando il QR al tavolo.',
      guests,
    )}
    ${section(
      '🔔 Spegnimento Avviso Ritiro in Sala',
      'Come deve reagire il tablet dei camerieri quando la cucina chiama un piatto pronto?',
      readyDishes,
    )}
    <div class="toolbar">
      <button id="btn-save-options" type="button" class="btn" @click=${salvaOpzioniComande}>💾 SALVA OPZIONI</button>
    </div>
  `,
};

function leaveFor(open: () => unknown) {
  closeSheet(DIALOG);
  open();
}

export function apriOpzioniComande() {
  const options = CONFIG_COMANDE_PREFS.value;
  for (const option of SWITCHES) field(`option-${option}`).checked = options[option] === true;
  field('option-pay_cassa').checked = options.pay_cassa !== false;
  for (const option of TEXTS) field(`option-${option}`).value = String(options[option]);
  field('option-timeout').value = String(options.timeout || 45);
  toggleComandeTimeout();
  toggleOpzioniMenuDigitale();
  operations.loadPrintersConfig();
  openSheet(DIALOG);
}

export function toggleComandeTimeout() {
  show('options-timeout', field('option-metodo').value === 'automatico');
}

/** Shows what belongs to the switches that are on. */
export function toggleOpzioniMenuDigitale() {
  const isOn = (option: (typeof SWITCHES)[number]) => field(`option-${option}`).checked;
  show('options-guests', isOn('menu_digitale_attivo'));
  show('options-payments', isOn('self_order_attivo'));
  show('options-key', isOn('pay_stripe'));
  show('options-site', isOn('torna_sito_attivo'));
}

export async function salvaOpzioniComande() {
  const store = openStore();
  if (!store) return;
  const entered = Object.fromEntries([
    ...SWITCHES.map((option) => [option, field(`option-${option}`).checked]),
    ...TEXTS.map((option) => [option, field(`option-${option}`).value]),
  ]) as EnteredOptions;
  const [reason, title] = objectionTo(entered) ?? [];
  if (reason) return showCustomAlert(html`${reason}`, title, '⚠️');

  const options = optionsToStore(entered);
  const isSaved = await save({ button: 'btn-save-options', write: () => changeOptions(store, options) });
  if (!isSaved || store !== openStore()) return;
  CONFIG_COMANDE_PREFS.value = options;
  closeSheet(DIALOG);
  await showCustomAlert(html`Opzioni Comande aggiornate!`, 'Opzioni Salvate', '✅');
}
