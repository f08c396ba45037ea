/*
 * Lists the protective equipment handed to a store's employees and records new deliveries.
 * `showDeliveries` fills the list through `row`, and `saveSicurezzaDPI` checks the form and writes
 * the entry. The date field has its own path: `proposeToday` fills it, and `keepDay` makes its
 * value survive a reset of the form, which helps when several deliveries of one day are entered.
 * `lastProposal` remembers between calls which day and store the proposal was for.
 */
import { html, nothing } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { field } from '../ground/page';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { workingStore } from '../ground/state';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { calendarDay, dateText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { latestFirst, showList } from './listing';
import { deleteButton } from './safety-deletion';
import { addDelivery, type Delivery, deliveries } from './safety-record';

/** Protective equipment that employees have received. */
export const deliveriesTab = listThenForm({
  list: html`<div id="sic-dpi-list"></div>`,
  add: label('doc_sic_nuova_consegna'),
  form: html`
    <form class="card stack" novalidate @submit=${saveSicurezzaDPI}>
      <h3>➕ ${label('doc_sic_nuova_consegna')}</h3>
      <label class="field">
        ${label('doc_sic_dipendente')}
        <input id="sic-dpi-dipendente" type="text" autocomplete="off" data-i18n-placeholder="doc_sic_ph_dipendente" />
      </label>
      <label class="field">
        ${label('doc_sic_data_consegna')}
        <input id="sic-dpi-data" type="date" data-past min=${OLDEST_DAY} max=${LAST_DAY} @change=${keepDay} />
      </label>
      <label class="field">
        ${label('doc_sic_dpi_consegnato')}
        <input id="sic-dpi-tipo" type="text" autocomplete="off" data-i18n-placeholder="doc_sic_ph_dpi" />
      </label>
      <button id="btn-save-dpi" type="submit" class="btn">💾 ${label('doc_sic_registra_consegna')}</button>
    </form>
  `,
});

/** The day and the store for which the form has last proposed a date. */
let lastProposal = '';

/** Proposes today's date. Replaces a date that was typed on another day, or for another store. */
export function proposeToday() {
  const day = field('sic-dpi-data');
  const today = calendarDay();
  // Joins day and store in one key, so a change of either makes it differ from `lastProposal`.
  const visit = `${today} ${workingStore()}`;
  // Suppose the user types an earlier day for store `A`. Opening the tab again on the same day
  // gives the same key, and the typed day stays. Going to store `B`, or returning the next day,
  // gives a new key, and today replaces it. An empty field is filled in either case.
  if (!day.value || visit !== lastProposal) day.value = today;
  lastProposal = visit;
  // Setting `value` from code fires no change event, so the handler on the field would not run by
  // itself.
  keepDay();
}

/** Makes the date in the field its default value, so that it stays when the form is emptied. */
function keepDay() {
  const day = field('sic-dpi-data');
  // A form reset puts an input back to its `defaultValue`. Without this line the date would return
  // to an older default or to nothing.
  day.defaultValue = day.value;
}

export const showDeliveries = (store: string) =>
  showList({
    place: 'sic-dpi-list',
    from: deliveries(store),
    order: latestFirst,
    row,
    reading: text('js_sic_caricamento_dpi'),
    none: text('js_sic_nessuna_consegna'),
  });

const row = (delivery: Listed<Delivery>) => html`
  <li class="paper">
    <span class="push">
      <strong>👤 ${delivery.dipendente}</strong>
      <span>🧤 ${delivery.tipo_dpi}</span>
      <span class="muted small">${text('js_sic_consegnato_il')} ${dayOr(delivery.data_consegna)}</span>
    </span>
    ${may('managePapers') ? deleteButton('sicurezza_dpi', delivery, delivery.dipendente) : nothing}
  </li>
`;

/**
 * `deliveries` turns a day that it can't read into an empty string, which is shown here as a
 * missing date.
 */
const dayOr = (day: string) => (day ? dateText(day) : text('js_sic_data_non_disp'));

export async function saveSicurezzaDPI() {
  const store = workingStore();
  const dipendente = field('sic-dpi-dipendente').value.trim();
  const tipo_dpi = field('sic-dpi-tipo').value.trim();
  const data_consegna = field('sic-dpi-data').value;
  if (!store) return;
  // All three fields are required, and names made only of spaces count as missing because they
  // were trimmed.
  if (!dipendente || !data_consegna || !tipo_dpi)
    return showCustomAlert(text('js_compila_tutti_campi'), text('js_attenzione'));
  const saved = await saveForm('btn-save-dpi', {
    // `addDelivery` adds the user's e-mail address and the time, so the form supplies neither.
    write: () => addDelivery(store, { dipendente, data_consegna, tipo_dpi }),
  });
  if (saved) await showCustomAlert(html`✅ ${text('js_sic_consegna_ok')}`, text('js_successo'));
}
