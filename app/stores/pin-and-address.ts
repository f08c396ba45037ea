import { html } from 'lit-html';
import { element, field } from '../ground/page';
import { readSoon } from '../ground/reading';
import { openStore } from '../ground/state';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { changeStore, storeRecord } from './store-record';

export const addressCard = html`
  <form class="card stack setting" @submit=${addressSubmitted}>
    <header>
      <h3 id="heading-address">📍 ${label('opt_indirizzo_sede_testo')}</h3>
      <p class="muted small">${label('opt_desc_indirizzo_sede')}</p>
    </header>
    <div class="toolbar">
      <input
        id="loc-indirizzo"
        type="text"
        autocomplete="off"
        aria-labelledby="heading-address"
        data-i18n-placeholder="opt_ph_indirizzo_sede"
      />
      <button type="submit" class="btn">${label('opt_btn_salva')}</button>
    </div>
  </form>
`;

export const pinCard = html`
  <form class="card stack setting" @submit=${saveLocalePin}>
    <header>
      <h3 id="heading-pin">🔐 ${label('opt_pin_accesso_testo')}</h3>
      <p class="muted small">${label('opt_pin_desc')} ${label('opt_pin_vuoto')}</p>
    </header>
    <fieldset id="loc-pin-fields" class="toolbar">
      <input
        id="loc-config-pin"
        type="password"
        inputmode="numeric"
        maxlength="4"
        autocomplete="one-time-code"
        aria-labelledby="heading-pin"
        placeholder="####"
      />
      <button id="btn-save-pin" type="submit" class="btn">${label('opt_btn_salva')}</button>
    </fieldset>
  </form>
`;

function addressSubmitted(event: SubmitEvent) {
  saveLocaleAddress(event.submitter as HTMLButtonElement);
}

/** Shows the stored address, but never replaces what the user is typing. */
export function showAddress(address?: string | null) {
  field('loc-indirizzo').defaultValue = address ?? '';
}

/** Discards what the user has typed, and shows the given address. */
export function followAddress(address?: string) {
  showAddress(address);
  field('loc-indirizzo').form!.reset();
}

/** Saves the store's address, which is printed on its reports. */
export async function saveLocaleAddress(button: HTMLButtonElement) {
  const store = openStore();
  if (!store) return;
  const indirizzo = field('loc-indirizzo').value.trim();
  const empty = () => openStore() === store && followAddress(indirizzo);
  if (!(await save({ button, says: '⏳...', write: () => changeStore(store, { indirizzo }), empty }))) return;
  const done = spoken(html`Indirizzo aggiornato correttamente!`, html`Address updated.`);
  await showCustomAlert(done, text('js_successo'), '✅');
}

/** Loads the open store's PIN into its field, which is disabled until then. */
export async function loadLocalePin() {
  const store = openStore();
  if (!store) return;
  const pin = field('loc-config-pin');
  const fields = element<HTMLFieldSetElement>('loc-pin-fields')!;
  pin.value = '';
  pin.placeholder = text('js_caricamento');
  fields.disabled = true;
  try {
    const record = (await readSoon(storeRecord(store))).data();
    if (openStore() !== store) return;
    pin.value = record?.security_pin ?? '';
    pin.placeholder = '####';
    fields.disabled = false;
  } catch (error) {
    console.warn('Store PIN:', error);
  }
}

/** Saves the store's PIN, as text: as a number, it would lose zeros at its start. */
export async function saveLocalePin() {
  const store = openStore();
  if (!store) return showCustomAlert(text('js_err_no_locale_ext'), text('js_errore'));
  const security_pin = field('loc-config-pin').value.trim();
  if (/\D/.test(security_pin)) return showCustomAlert(text('js_pin_solo_numeri'), text('js_formato_errato'));
  if (security_pin.length > 4) return showCustomAlert(text('js_max_4_cifre'), text('js_attenzione'));
  const saved = await save({
    button: 'btn-save-pin',
    write: () => changeStore(store, { security_pin }),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error),
  });
  if (!saved) return;
  const outcome = security_pin ? html`🔒 ${text('js_pin_impostato')}` : html`🔓 ${text('js_pin_rimosso')}`;
  await showCustomAlert(outcome, text('js_sicurezza_aggiornata'), '🔐');
}
