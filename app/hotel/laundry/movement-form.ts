import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { auth } from '../../ground/cloud';
import { typedCount } from '../../ground/numbers';
import { element, field, isDisplayed, show } from '../../ground/page';
import { openStore, stay } from '../../ground/state';
import { pause } from '../../ground/timeouts';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { locked } from '../../shell/locked';
import { isMistypedCount } from '../../shell/mistyped';
import { save } from '../../shell/saving';
import { changeField, focusNextOnEnter } from '../../shell/typing';
import { GLOBAL_LAUNDRY_CATALOG } from './catalogue';
import { addMovement, type MovementKind, type Pile, readAllMovements } from './linen-record';
import { dirtyAtHub, movementOf } from './linen-stock';
import { LOCAL_LAUNDRY_CONFIG, linenLoaded } from './store-items';

export const MOVEMENT_FORM = 'laundry-form';

const KINDS: [kind: MovementKind, name: () => string][] = [
  ['RIENTRO_PULITO', () => spoken('🟢 RICEZIONE PULITO', '🟢 CLEAN LINEN RECEIVED')],
  ['USCITA_SPORCO', () => spoken('🔴 SPEDIZIONE SPORCO', '🔴 DIRTY LINEN SENT')],
  ['SCARTO_DANNI', () => spoken('⚠️ SCARTI / CAPI DANNEGGIATI', '⚠️ DISCARDED / DAMAGED ITEMS')],
];

const isHub = (store: string) => store === GLOBAL_LAUNDRY_CATALOG.main_hub;

let formVersion = 0;

/** Draws an empty form with the current linen items and laundries. */
export function initLaundryUI() {
  const store = openStore();
  const place = element(MOVEMENT_FORM);
  if (!store || !place) return;
  render(keyed(++formVersion, form(store)), place);
  updateLaundryTheme();
}

/** Updates the open form when the linen items or the laundries change. Keeps what the user has entered. */
export function refreshForm() {
  if (!isDisplayed(MOVEMENT_FORM)) return;
  const before = element('laundry-card');
  const filled = new Map(
    before && !before.inert ? controlsOf(before).map((one) => [nameOf(one), one.value]) : [],
  );
  initLaundryUI();
  for (const control of controlsOf(element('laundry-card')!)) {
    const value = filled.get(nameOf(control));
    if (!value || value === control.value) continue;
    if (control instanceof HTMLSelectElement) control.value = value;
    else changeField(control, value);
  }
  updateLaundryTheme();
  if (isReadingStock) autoFillHubStock();
}

const controlsOf = (form: HTMLElement) => [
  ...form.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select'),
];

/** Identifies a field of the form, even after it is redrawn: a counter by its linen item, any other field by its ID. */
const nameOf = ({ dataset, id }: HTMLElement) => dataset.item ?? id;

const form = (store: string) => html`
  <form id="laundry-card" class="card stack" novalidate @keydown=${focusNextOnEnter} @submit=${saveLaundryMovement}>
    <label class="field">
      <span>${spoken('Tipo di Operazione', 'Type of Movement')}</span>
      <select id="laundry-type" @change=${updateLaundryTheme}>
        ${KINDS.map(([kind, name]) => html`<option value=${kind}>${name()}</option>`)}
      </select>
    </label>
    <div class="laundry-way">
      <p class="field">
        <span><span class="when-sent">${text('js_da')}</span><span class="when-received">${spoken('A', 'TO')}</span></span>
        <strong>📍 ${store}</strong>
      </p>
      <span class="laundry-arrow" aria-hidden="true">➡️</span>
      <label class="field">
        <span><span class="when-sent">${spoken('A', 'TO')}</span><span class="when-received">${text('js_da')}</span></span>
        <select id="laundry-provider">${laundries(store)}</select>
      </label>
    </div>
    <label id="laundry-scarto-box" class="field hidden">
      <span>${spoken('Da dove scarti questi capi?', 'Which stock are these items taken from?')}</span>
      <select id="laundry-scarto-source">
        <option value="PULITO">${spoken('Dalla giacenza del PULITO', 'From the CLEAN stock')}</option>
        <option value="SPORCO">${spoken('Dalla giacenza dello SPORCO', 'From the DIRTY stock')}</option>
      </select>
    </label>
    <button id="btn-autofill-laundry" type="button" class="btn btn-quiet hidden" @click=${autoFillHubStock}>
      🪄 ${spoken('Compila con Giacenza Sporco', 'Fill from Dirty Stock')}
    </button>
    ${
      LOCAL_LAUNDRY_CONFIG.value.items.length
        ? html`<ul class="list laundry-items">${LOCAL_LAUNDRY_CONFIG.value.items.map(quantity)}</ul>`
        : html`<p class="empty">
            ${linenLoaded.value ? spoken('Nessun capo configurato per questo store.', 'No items are set up for this store.') : text('js_caricamento')}
          </p>`
    }
    <input
      id="laundry-notes"
      type="text"
      autocomplete="off"
      placeholder=${spoken('Note Aggiuntive (Es. N. Bolla)...', 'Notes (E.g. Delivery Note No.)...')}
      aria-label=${spoken('Note Aggiuntive', 'Notes')}
    />
    <div class="toolbar">
      <button
        type="button"
        class="btn btn-quiet btn-icon"
        title=${text('laundry_aggiorna')}
        aria-label=${text('laundry_aggiorna')}
        @click=${initLaundryUI}
      >🔄</button>
      <button id="btn-save-laundry" type="submit" class="btn">
        💾 ${spoken('REGISTRA MOVIMENTO', 'RECORD MOVEMENT')}
      </button>
    </div>
  </form>
`;

function laundries(store: string) {
  const { main_hub, destinations } = GLOBAL_LAUNDRY_CATALOG;
  const hub =
    main_hub && !isHub(store) ? html`<option value=${main_hub}>👑 Hub: ${main_hub}</option>` : nothing;
  if (hub === nothing && !destinations.length)
    return html`<option value="">-- ${text('js_nessun_locale')} --</option>`;
  const outside = spoken('Esterna', 'Outside');
  return [hub, ...destinations.map((name) => html`<option value=${name}>🏭 ${outside}: ${name}</option>`)];
}

const quantity = (name: string, position: number) => {
  const id = `laundry-qty-${position}`;
  const step = (sign: string, by: number) => html`
    <button type="button" class="btn btn-quiet btn-icon" aria-label="${sign} ${name}" @click=${() => modQty(id, by)}>
      ${sign}
    </button>
  `;
  return html`
    <li>
      <label class="push" for=${id}>${name}</label>
      <span class="laundry-count">
        ${step('-', -1)}
        <input id=${id} type="text" autocomplete="off" inputmode="numeric" value="0" data-item=${name} />
        ${step('+', 1)}
      </span>
    </li>
  `;
};

const counters = () => [...element('laundry-card')!.querySelectorAll<HTMLInputElement>('[data-item]')];
const countOf = ({ value }: HTMLInputElement) => Math.max(0, typedCount(value) ?? 0);

/** Changes a count, and fires the same events as typing. */
export function modQty(id: string, step: number) {
  changeField(field(id), String(Math.max(0, countOf(field(id)) + step)));
}

const chosenKind = () => field('laundry-type').value as MovementKind;

/** Shows the fields for the chosen kind of movement. */
export function updateLaundryTheme() {
  const kind = chosenKind();
  element('laundry-card')!.dataset.kind = kind;
  show('laundry-scarto-box', kind === 'SCARTO_DANNI');
  show('btn-autofill-laundry', kind === 'USCITA_SPORCO' && isHub(openStore() ?? ''));
}

/** Whether the stock of the company's own laundry is being read. A form that is redrawn meanwhile reads it again. */
let isReadingStock = false;

/** Fills in the dirty linen that the company's own laundry has to send on. The user can correct it. */
export async function autoFillHubStock() {
  const store = openStore();
  if (!store || !isHub(store) || chosenKind() !== 'USCITA_SPORCO') return;
  const button = field<HTMLButtonElement>('btn-autofill-laundry');
  const label = [...button.childNodes];
  button.disabled = true;
  button.replaceChildren(`⏳ ${text('js_calcolo')}`);
  isReadingStock = true;
  try {
    const movements = await readAllMovements().finally(() => {
      isReadingStock = false;
    });
    const dirty = dirtyAtHub(movements.map(movementOf), store);
    // The form was redrawn meanwhile. If the new one needs the stock, `refreshForm` reads it again.
    if (!button.isConnected) return;
    if (chosenKind() !== 'USCITA_SPORCO') return button.replaceChildren(...label);
    for (const counter of counters())
      counter.value = String(Math.max(0, dirty.get(counter.dataset.item!) ?? 0));
    button.replaceChildren(spoken('✨ Giacenza Caricata!', '✨ Stock Filled In!'));
    await pause(2000);
    button.replaceChildren(...label);
  } catch (error) {
    console.warn(error);
    button.replaceChildren(spoken('Errore Calcolo!', 'Calculation Failed!'));
  } finally {
    button.disabled = false;
  }
}

export async function saveLaundryMovement() {
  const store = openStore();
  if (!store || !auth.currentUser) return;
  if (isMistypedCount(...counters())) return;
  const here = stay;
  const movement = {
    store,
    kind: chosenKind(),
    place: field('laundry-provider').value,
    pile: field('laundry-scarto-source').value as Pile,
    notes: field('laundry-notes').value.trim(),
    items: counters()
      .map((counter) => ({ nome: counter.dataset.item!, quantita: countOf(counter) }))
      .filter(({ quantita }) => quantita > 0),
  };
  if (!movement.place) return showCustomAlert(text('js_sel_fornitore'), text('js_dati_mancanti'));
  if (!movement.items.length)
    return showCustomAlert(
      spoken(html`Indica almeno un capo con la sua quantità.`, html`Enter a quantity for at least one item.`),
      text('js_attenzione'),
    );
  const card = element('laundry-card')!;
  const saved = await locked(card, () =>
    save({
      button: 'btn-save-laundry',
      says: text('js_salvataggio'),
      write: () => addMovement(movement),
      // Do not empty the form if it was redrawn meanwhile.
      empty: () => here === stay && card.isConnected && initLaundryUI(),
      failed: (error) => showFailure(text('js_errore_salvataggio'), error, text('js_errore')),
    }),
  );
  if (saved) showCustomAlert(html`✅ ${text('js_registrato_ok')}`, text('js_successo'));
}
