import { html, render } from 'lit-html';
import { listThenForm } from '../../frame/list-then-form';
import { storeNow } from '../../ground/clock';
import { typedNumber } from '../../ground/numbers';
import { element, emptyFields, field, keepFresh } from '../../ground/page';
import { openStore, perStore, whenStoreIsLeft } from '../../ground/state';
import { operatorName } from '../../register/register-record';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, spoken, text } from '../../shell/dictionary';
import { LOADING_PLACEHOLDER, listed } from '../../shell/listed';
import { isMistypedTemperature } from '../../shell/mistyped';
import { saveForm } from '../../shell/saving';
import {
  addExposure,
  type Exposure,
  followExposures,
  type ListedExposure,
  startTime,
  temperatureOut,
  timeOnBuffet,
} from './exposure-record';
import { openCloseBuffetModal } from './withdrawal';

/** The screen with the products on the buffet, and the form to put out another one. */
export const buffetScreen = html`
  <p class="muted">${label('buffet_descrizione')}</p>
  ${listThenForm({
    list: html`
      <header class="toolbar">
        <h2 class="push">🕒 ${label('buffet_attualmente_esposti')}</h2>
        <button type="button" class="btn btn-quiet" @click=${loadActiveBuffets}>
          🔄 ${label('buffet_btn_aggiorna')}
        </button>
      </header>
      <div id="buffet-active-list"></div>
    `,
    add: label('buffet_inizia_nuova'),
    form: html`
      <form class="card stack" @submit=${startBuffetExposure}>
        <h2>➕ ${label('buffet_inizia_nuova')}</h2>
        <label class="field">
          ${label('buffet_lbl_prodotto')}
          <input id="buffet-prodotto" type="text" autocomplete="off" data-i18n-placeholder="buffet_ph_prodotto" />
        </label>
        <label class="field">
          ${label('buffet_lbl_temp')}
          <input
            id="buffet-temp"
            type="text"
            inputmode="decimal"
            autocomplete="off"
            data-i18n-placeholder="buffet_ph_temp"
          />
        </label>
        <button id="btn-start-buffet" type="submit" class="btn">⏱️ ${label('buffet_btn_avvia')}</button>
      </form>
    `,
  })}
`;

export async function startBuffetExposure() {
  const store = openStore();
  if (!store) return;
  const prodotto = field('buffet-prodotto').value.trim();
  const temp_uscita = typedNumber(field('buffet-temp').value);
  if (!prodotto || temp_uscita === null) {
    await showCustomAlert(
      spoken(html`Inserisci Prodotto e Temperatura d'uscita.`, html`Enter the product and its temperature.`),
      text('js_dati_mancanti'),
    );
    return;
  }
  if (isMistypedTemperature('buffet-temp')) return;
  const exposure: Exposure = {
    locale: store,
    operatore_apertura: operatorName(),
    prodotto,
    temp_uscita,
    timestamp_inizio: storeNow().getTime(),
    stato: 'IN_CORSO',
  };
  const started = await saveForm('btn-start-buffet', {
    says: spoken('Avvio in corso...', 'Starting...'),
    write: () => addExposure(exposure),
    empty: emptyForm,
    failed: (error) =>
      showFailure(spoken('Errore salvataggio: ', 'Could not save: '), error, text('js_errore'), '❌'),
  });
  if (!started) return;
  await showCustomAlert(
    spoken(html`Esposizione per ${prodotto} avviata!`, html`${prodotto} is on display now!`),
    spoken('Avviata', 'Started'),
    '⏱️',
  );
}

const emptyForm = () => emptyFields(field('buffet-prodotto').form!);

/** The products on the buffet; `null` until they have loaded: if the list looked empty, staff would forget food. */
const exposures = perStore<ListedExposure[] | null>(() => null);

/** Shows the products on the buffet, and listens for those that colleagues add or withdraw. */
export function loadActiveBuffets() {
  const store = openStore();
  if (!store) return;
  showExposures();
  followExposures(store, (found) => {
    exposures.value = found;
  });
}

const showExposures = () =>
  render(
    exposures.value
      ? listed(exposures.value, exposed, text('buffet_nessun_prodotto'), 'records')
      : LOADING_PLACEHOLDER,
    element('buffet-active-list')!,
  );

const exposed = (exposure: ListedExposure) => {
  const { words, isTooLong } = timeOnBuffet(exposure, storeNow().getTime());
  const start = startTime(exposure, { timeStyle: 'short' });
  return html`
    <li class="exposure ${isTooLong ? 'bad' : 'ok'}">
      <p class="record-name"><strong>${exposure.prodotto}</strong></p>
      <p class="record-origin">${spoken('Uscita', 'Put out')}: ${start} | Temp: ${temperatureOut(exposure)}</p>
      <p class="record-value">⏱️ ${spoken('Esposto da', 'On display for')} ${words}</p>
      <button
        type="button"
        class="btn btn-quiet record-action"
        @click=${() => openCloseBuffetModal(exposure.id, exposure.prodotto, isTooLong)}
      >
        🛑 ${text('buffet_btn_ritira')}
      </button>
    </li>
  `;
};

const MINUTE = 60_000;

/**
 * Redraws the list on each change and, while it is displayed, every minute: a product may exceed its two hours
 * meanwhile.
 */
export function keepBuffetCurrent() {
  exposures.whenSet(showExposures);
  keepFresh('buffet-active-list', showExposures, MINUTE);
  whenStoreIsLeft(emptyForm);
}
