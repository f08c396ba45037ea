import { html, type TemplateResult } from 'lit-html';
import { operations } from '../../ground/operations';
import { field, show } from '../../ground/page';
import { openStore } from '../../ground/state';
import { changesOf } from '../../ground/stored';
import type { ServiceOptions } from '../../ordering/service-options';
import { showCustomAlert, showCustomConfirm } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { isMistyped, isMistypedPrice } from '../../shell/mistyped';
import { save } from '../../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { trackEdits } from '../../shell/unsaved';
import { openConfiguraTavoli } from '../room/rooms-editor';
import { type EnteredOptions, optionsToStore, validationError } from './entered-options';
import { areOptionsRead, CONFIG_COMANDE_PREFS, changeOptions } from './options-record';
import './options.css';

const DIALOG = 'modal-comande-opzioni';

/** Options that are set with a switch. */
const SWITCHES = [
  'menu_digitale_attivo',
  'self_order_attivo',
  'richiedi_apertura_tavolo',
  'pay_cassa',
  'pay_stripe',
  'torna_sito_attivo',
] as const satisfies readonly (keyof ServiceOptions)[];

const TEXTS = ['metodo', 'timeout', 'costo_coperto', 'stripe_pk', 'torna_sito_url'] as const;

const toggle = (option: (typeof SWITCHES)[number], name: unknown, help?: unknown) => html`
  <label class="switch">
    <span>${name} ${help && html`<small>${help}</small>`}</span>
    <input id="option-${option}" type="checkbox" @change=${toggleOpzioniMenuDigitale} />
  </label>
`;

const section = (heading: unknown, help: unknown, content: TemplateResult) => html`
  <section class="card stack">
    <header>
      <h3>${heading}</h3>
      <p class="muted small">${help}</p>
    </header>
    ${content}
  </section>
`;

const guests = html`
  ${toggle('menu_digitale_attivo', spokenLabel('Menu Digitale', 'Digital menu'))}
  <div id="options-guests" class="stack">
    ${toggle(
      'self_order_attivo',
      spokenLabel('🛒 Abilita Ordine dal Tavolo (Self-Order)', '🛒 Orders from the table (self-order)'),
      spokenLabel(
        "Il cliente può inviare l'ordine direttamente dallo smartphone.",
        'Guests can send their order from their phones.',
      ),
    )}
    ${toggle(
      'richiedi_apertura_tavolo',
      spokenLabel('🔒 Richiedi apertura tavolo dallo Staff', '🔒 The staff open the table first'),
      spokenLabel(
        'Il cliente può ordinare da QR solo dopo che il cameriere ha aperto il tavolo coi coperti.',
        'Guests can order only after a waiter has opened their table with its covers.',
      ),
    )}
    <fieldset id="options-payments" class="options-part">
      <legend>💳 ${spokenLabel('Metodi di pagamento consentiti al tavolo:', 'Guests can pay:')}</legend>
      ${toggle(
        'pay_cassa',
        spokenLabel(
          '💶 Paga alla Cassa (Ordina ora, paga a fine pasto)',
          '💶 At the till (order now, pay after the meal)',
        ),
      )}
      ${toggle(
        'pay_stripe',
        spokenLabel(
          '💳 Pagamento Online con Stripe (Carta, Apple/Google Pay, Satispay)',
          '💳 Online with Stripe (card, Apple/Google Pay, Satispay)',
        ),
      )}
      <label id="options-key" class="field">
        <span>${spokenLabel('Chiave pubblicabile', 'Publishable key')}</span>
        <input id="option-stripe_pk" type="text" autocomplete="off" spellcheck="false" placeholder="pk_live_..." />
      </label>
    </fieldset>
    ${toggle(
      'torna_sito_attivo',
      spokenLabel('🌐 Bottone "Torna al Sito"', '🌐 "Back to the website" button'),
      spokenLabel(
        "Mostra nell'intestazione del Menu Digitale un tasto per tornare al sito web del locale.",
        "At the top of the digital menu a button leads back to the restaurant's website.",
      ),
    )}
    <label id="options-site" class="field">
      <span>${spokenLabel('URL Sito Web del Locale', "Address of the restaurant's website")}</span>
      <input id="option-torna_sito_url" type="text" inputmode="url" autocomplete="off" placeholder="https://www.ristorante.it" />
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => operations.stampaQRTavoli()}>
        🖨️ ${spokenLabel('Stampa QR Code Tavoli', 'Print the QR codes')}
      </button>
      <button type="button" class="btn btn-quiet" @click=${() => operations.apriAnteprimaMenuDigitale()}>
        👁️ ${spokenLabel('Anteprima', 'Preview')}
      </button>
      <button type="button" class="btn btn-quiet" @click=${() => operations.apriAnteprimaMenuNoQR()}>
        🌐 ${spokenLabel('Anteprima No QR', 'Preview without QR')}
      </button>
    </div>
  </div>
`;

const METHODS = [
  ['manuale', '👆 Manuale (Entra nel tavolo e clicca Ritira)', '👆 Its PICK UP button'],
  ['rapido', '⚡ Rapido (Tasto ✔️ al volo sulla mappa)', '⚡ The ✔️ on the map'],
  ['automatico', '⏱️ Automatico (Si spegne da solo a tempo)', '⏱️ A set time'],
] as const;

const readyDishes = html`
  <select
    id="option-metodo"
    aria-label="Spegnimento Avviso Ritiro in Sala"
    data-english-aria-label="Turning off the pick-up alert"
    @change=${toggleComandeTimeout}
  >
    ${METHODS.map(
      ([method, name, english]) =>
        html`<option value=${method} label=${name} data-english-label=${english}></option>`,
    )}
  </select>
  <label id="options-timeout" class="field">
    <span>${spokenLabel('Tempo di lampeggio (secondi):', 'Flashes for (seconds):')}</span>
    <input id="option-timeout" type="text" autocomplete="off" inputmode="numeric" />
    <small>
      ${spokenLabel(
        'Il tavolo smetterà di lampeggiare in automatico dopo i secondi impostati, senza alcun tocco da parte del cameriere.',
        'After this time the table stops flashing by itself.',
      )}
    </small>
  </label>
`;

/** The service options, with buttons for the menu and the dining rooms. */
export const optionsSheet: Sheet = {
  id: DIALOG,
  heading: html`⚙️ ${spokenLabel('Opzioni Servizio al Tavolo', 'Table service options')}`,
  content: html`
    <div class="options-ways">
      <button type="button" class="tile" @click=${() => leaveFor(operations.openConfiguraProdotti)}>🍔 <b>Menu</b></button>
      <button type="button" class="tile" @click=${() => leaveFor(openConfiguraTavoli)}>🍽️ <b>${spokenLabel('Sale', 'Rooms')}</b></button>
    </div>
    ${section(
      spokenLabel('🍽️ Costo Coperto (€)', '🍽️ Cover charge (€)'),
      spokenLabel(
        'Imposta il costo unitario che verrà moltiplicato per il numero di persone al tavolo.',
        'Each guest at a table pays it.',
      ),
      html`
        <label class="options-euros">€
          <input
            id="option-costo_coperto"
            type="text"
            inputmode="decimal"
            autocomplete="off"
            aria-label="Costo Coperto"
            data-english-aria-label="Cover charge"
          />
        </label>
      `,
    )}
    ${section(
      spokenLabel('📱 Menu Digitale & QR Code', '📱 Digital menu & QR code'),
      spokenLabel(
        'Consenti ai clienti di consultare il menu e gli allergeni inquadrando il QR al tavolo.',
        'Guests scan the QR code at their table, and see the menu and its allergens.',
      ),
      guests,
    )}
    ${section(
      spokenLabel('🔔 Spegnimento Avviso Ritiro in Sala', '🔔 Turning off the pick-up alert'),
      spokenLabel(
        'Come deve reagire il tablet dei camerieri quando la cucina chiama un piatto pronto?',
        'The table flashes when the kitchen has a dish ready. What turns it off?',
      ),
      readyDishes,
    )}
    <div class="toolbar">
      <button id="btn-save-options" type="button" class="btn" @click=${salvaOpzioniComande}>
        💾 ${spokenLabel('SALVA OPZIONI', 'SAVE OPTIONS')}
      </button>
    </div>
  `,
};

/** Asks about unsaved options before another dialog opens: an unsaved cover charge would never be on a bill. */
async function leaveFor(open: () => unknown) {
  if (isChanged() && (await wantsToSave())) {
    await salvaOpzioniComande();
    if (isChanged()) return;
  }
  closeSheet(DIALOG);
  open();
}

const isChanged = () => Object.keys(changesOf(optionsToStore(enteredOptions()), openedOptions)).length > 0;

const wantsToSave = () =>
  showCustomConfirm(
    spoken(
      html`Le opzioni che hai cambiato non sono salvate.`,
      html`The options that you have changed are not saved.`,
    ),
    spoken('Dati non salvati', 'Unsaved data'),
    '✏️',
    spoken('Salva', 'Save'),
    spoken('Non salvare', 'Do not save'),
  );

export function apriOpzioniComande() {
  showOptions();
  operations.loadPrintersConfig();
  openSheet(DIALOG);
}

/** Replaces the defaults, which cannot be edited, once the store's options have been read. */
export const refreshOptions = () => field('option-metodo').disabled && areOptionsRead.value && showOptions();

/**
 * The options when the dialog was opened or last saved. Only options that the user has changed since are saved: a
 * colleague may have changed the others.
 */
let openedOptions: Partial<ServiceOptions> = {};

const enteredOptions = () =>
  Object.fromEntries([
    ...SWITCHES.map((option) => [option, field(`option-${option}`).checked]),
    ...TEXTS.map((option) => [option, field(`option-${option}`).value]),
  ]) as EnteredOptions;

function showOptions() {
  const options = CONFIG_COMANDE_PREFS.value;
  for (const option of SWITCHES) field(`option-${option}`).checked = options[option] === true;
  field('option-pay_cassa').checked = options.pay_cassa !== false;
  for (const option of TEXTS) field(`option-${option}`).value = shownAs(options[option]);
  field('option-timeout').value = String(options.timeout || 45);
  openedOptions = optionsToStore(enteredOptions());
  toggleComandeTimeout();
  toggleOpzioniMenuDigitale();
  // Lock the fields until the options arrive: earlier input would be lost.
  const controls = field(DIALOG).querySelectorAll<HTMLInputElement>('input, select, #btn-save-options');
  for (const control of controls) control.disabled = !areOptionsRead.value;
}

/** An unreadable charge is shown as "?": an empty field would be saved as 0. */
const shownAs = (option: string | number | undefined) =>
  option === undefined || Number.isNaN(option) ? '?' : String(option);

export function toggleComandeTimeout() {
  show('options-timeout', field('option-metodo').value === 'automatico');
}

/** Shows only the settings that belong to enabled switches. */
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
  if (isMistypedPrice('option-costo_coperto') || isMistyped('option-timeout')) return;
  const entered = enteredOptions();
  const [reason, title] = validationError(entered) ?? [];
  if (reason) return showCustomAlert(html`${reason}`, title, '⚠️');

  const known = CONFIG_COMANDE_PREFS.value;
  const changes = changesOf(optionsToStore(entered), openedOptions);
  const options = { ...known, ...changes };
  const isTypedOn = trackEdits();
  const isSaved = await save({ button: 'btn-save-options', write: () => changeOptions(store, options) });
  if (!isSaved || store !== openStore()) return;
  CONFIG_COMANDE_PREFS.value = options;
  openedOptions = optionsToStore(entered);
  if (!isTypedOn(field(DIALOG))) closeSheet(DIALOG);
  await showCustomAlert(
    spoken(html`Opzioni Comande aggiornate!`, html`The service options have been saved.`),
    spoken('Opzioni Salvate', 'Options Saved'),
    '✅',
  );
}
