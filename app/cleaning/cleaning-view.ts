import { html, nothing, render } from 'lit-html';
import type { RegisterView } from '../frame/subsystem';
import { element } from '../ground/page';
import { openStore } from '../ground/state';
import { periods } from '../register/filters';
import { markPreset, type Preset, registerDays, registerPeriod } from '../register/period';
import { recordOrigin } from '../register/record-origin';
import { dateText, timeText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { followPeriod, isMissed, type ListedCleaning } from './cleaning-record';

const show = (content: unknown) => render(content, element('list-pulizie-archivio')!);

/** Chooses a preset period for the store's register, and shows its cleaning records. */
export function setLocalPuliziePreset(preset: Preset) {
  registerDays.choose(preset);
  loadRegistroPulizie();
}

/** Shows the open store's cleaning records of the chosen period, and listens to changes. */
export function loadRegistroPulizie() {
  const store = openStore();
  if (!store) return;
  const period = registerPeriod();
  markPreset('view-reg-pulizie', registerDays.preset);
  show(html`<p class="empty">📡 ${text('js_mcs_sync_registro')}</p>`);
  followPeriod(
    'unsubLocalRegPulizie',
    store,
    period,
    (records) => show(listed(records, row, text('js_mcs_no_pulizie_periodo'), 'records')),
    (error) => show(html`<p class="notice bad">${text('js_errore')}${error.message}</p>`),
  );
}

function row(record: ListedCleaning) {
  const { timestamp, taskNome, zona, esito, operatore, foto } = record;
  const isDone = !isMissed(record);
  const tone = isDone ? 'ok' : 'bad';
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>${isDone ? '✅' : '❌'} ${taskNome}</strong></p>
      <p class="record-details">📍 ${text('js_mcs_lbl_zona')} <b>${zona}</b></p>
      <p class="record-outcome"><span class="chip ${tone}">${esito}</span></p>
      ${recordOrigin(`📅 ${dateText(timestamp)} - ${timeText(timestamp)}`, `${text('js_mcs_lbl_esecutore')} ${operatore}`)}
      ${
        foto
          ? html`<button type="button" class="btn btn-quiet record-action" @click=${() => mostraFotoPulizia(foto)}>📸 ${text('js_mcs_vedi_foto')}</button>`
          : nothing
      }
    </li>
  `;
}

export const mostraFotoPulizia = (foto: string) =>
  showCustomAlert(
    html`<img class="cleaning-proof" src=${foto} alt="" />`,
    text('js_mcs_foto_intervento'),
    '📸',
  );

/** The register's tab with a store's cleaning records. */
export const cleaningView: RegisterView = {
  id: 'pulizie',
  tab: { id: 'btn-reg-pulizie', icon: '🧹', name: 'reg_tab_pulizie' },
  content: html`
    ${periods(['oggi', 'settimana', 'mese'], setLocalPuliziePreset)}
    <div id="list-pulizie-archivio"></div>
  `,
  ofPeriod: false,
  load: loadRegistroPulizie,
};
