/*
 * Lists a store's safety equipment by inspection day and adds new items. `showSafetyItems` reads
 * and orders the items, and `row` compares each day with today to decide on a colour and a
 * warning. `saveSicurezzaPresidio` checks the form and hands the values to `addSafetyItem`, which
 * adds the time. The standing is worked out when a row is drawn and is not stored.
 */
import { html, nothing } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { field } from '../ground/page';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { workingStore } from '../ground/state';
import { isDay } from '../ground/stored';
import { inOrder } from '../ground/text-order';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { calendarDay, dateText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { expiryOn } from './expiry';
import { showList } from './listing';
import { deleteButton } from './safety-deletion';
import { addSafetyItem, type SafetyItem, safetyItems } from './safety-record';

/** Extinguishers and first-aid kits, with their places and inspection dates. */
export const safetyItemsTab = listThenForm({
  list: html`<div id="sic-presidi-list"></div>`,
  add: spokenLabel('Aggiungi Presidio', 'Add Equipment'),
  form: html`
    <form class="card stack" novalidate @submit=${saveSicurezzaPresidio}>
      <h3>➕ ${label('doc_sic_add_presidio')}</h3>
      <label class="field">
        ${label('doc_sic_nome_presidio')}
        <input id="sic-presidio-nome" type="text" autocomplete="off" data-i18n-placeholder="doc_sic_ph_nome_presidio" />
      </label>
      <label class="field">
        ${label('doc_sic_ubicazione')}
        <input id="sic-presidio-ubicazione" type="text" autocomplete="off" data-i18n-placeholder="doc_sic_ph_ubicazione" />
      </label>
      <label class="field">
        ${label('doc_sic_scadenza_presidio')}
        <input id="sic-presidio-scadenza" type="date" min=${OLDEST_DAY} max=${LAST_DAY} />
      </label>
      <button id="btn-save-presidio" type="submit" class="btn">💾 ${label('doc_sic_salva_presidio')}</button>
    </form>
  `,
});

/** Lists safety equipment. The next to be inspected comes first. */
export const showSafetyItems = (store: string) =>
  showList({
    place: 'sic-presidi-list',
    from: safetyItems(store),
    // Orders by inspection day rather than by the time of entry. `safetyItems` supplies an empty
    // string where the stored day can't be read, so the comparison gets text in each case.
    order: (one, other) => inOrder(one.scadenza, other.scadenza),
    row,
    reading: text('js_sic_caricamento_presidi'),
    none: text('js_sic_nessun_presidio'),
    look: 'records',
  });

/**
 * The keys are the results of `expiryOn` that call for a warning. `words` is a function so that
 * the text is looked up when a row is drawn, not once when the module loads.
 */
const STANDINGS = {
  over: { look: 'bad', words: () => `🚨 ${text('js_sic_scaduto')}` },
  soon: { look: 'warn', words: () => `⚠️ ${text('js_sic_in_scadenza')}` },
};

/**
 * An item has one of four looks. With `over` it is `bad` and with `soon` it is `warn`, both with a
 * chip. A valid day that calls for no warning gives `ok`. A value that is no day gives `warn`
 * without a chip, so a missing date still stands out.
 */
function row(item: Listed<SafetyItem>) {
  const { nome, ubicazione, scadenza } = item;
  // `isDay` comes first, so `expiryOn` is not called with a value that is no calendar day. In that
  // case `expiry` is false and `standing` becomes null.
  const expiry = isDay(scadenza) && expiryOn(calendarDay(), scadenza);
  const standing = expiry ? STANDINGS[expiry] : null;
  return html`
    <li class="paper ${standing?.look ?? (isDay(scadenza) ? 'ok' : 'warn')}">
      <span class="push">
        <strong>🧯 ${nome}</strong>
        <span>📍 ${text('js_sic_pos')} ${ubicazione}</span>
        <span>
          ${text('js_sic_scadenza_lbl')} <b>${scadenza ? dateText(scadenza) : text('js_sic_data_non_disp')}</b>
          ${standing ? html`<span class="chip ${standing.look}">${standing.words()}</span>` : nothing}
        </span>
      </span>
      ${may('managePapers') ? deleteButton('sicurezza_presidi', item, nome) : nothing}
    </li>
  `;
}

export async function saveSicurezzaPresidio() {
  const store = workingStore();
  const nome = field('sic-presidio-nome').value.trim();
  const ubicazione = field('sic-presidio-ubicazione').value.trim();
  const scadenza = field('sic-presidio-scadenza').value;
  if (!store) return;
  // The place is not required, so an item can be saved with an empty `ubicazione`. Name and
  // inspection day are needed, the day because order and warnings depend on it.
  if (!nome || !scadenza) return showCustomAlert(text('js_sic_err_presidi_obbl'), text('js_attenzione'));
  const saved = await saveForm('btn-save-presidio', {
    write: () => addSafetyItem(store, { nome, ubicazione, scadenza }),
  });
  // Runs only after a completed save.
  if (saved) await showCustomAlert(html`✅ ${text('js_sic_presidio_ok')}`, text('js_successo'));
}
