import { html } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { field, isDisplayed, show } from '../../ground/page';
import { openStore } from '../../ground/state';
import type { OpenOrder, Order } from '../../ordering/order';
import { LAST_DAY } from '../../register/period';
import { calendarDay, timeText } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, spokenLabel, text } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { dismiss, openSheet, type Sheet } from '../../shell/sheets';
import { paymentOf } from '../bill/payment';
import { automaticDayOf, dayOfTime } from '../expected-day';
import { changeOrder, openOrder } from '../order-record';
import { tellKitchen } from './kitchen-tickets';
import { openForCustomer } from './opening';
import { explainPlatforms } from './platforms';
import { type Customer, customerOf, takeawayLabel } from './takeaway-orders';

const DIALOG = 'modal-dati-asporto';
const FORM = 'asporto-dati';

export const editing = {
  /** The order whose customer is edited; `null` for a new one. */
  ID_ASPORTO_IN_MODIFICA: null as string | null,
};

/** The customer's data when the form was opened. Only changed fields are saved. */
let storedCustomer: Customer | undefined;

const choice = (name: keyof Customer, value: string, label: unknown, isFirst = false) => html`
  <label><input type="radio" name=${name} value=${value} ?checked=${isFirst} @change=${showAddress} /> <span>${label}</span></label>
`;

export const customerSheet: Sheet = {
  id: DIALOG,
  heading: html`
    ${spokenLabel('Nuovo Ordine Asporto', 'Takeaway order')}
    <button
      type="button"
      class="btn btn-quiet takeaway-help"
      title="Come inserire Glovo/JustEat"
      data-english-title="How to enter Glovo/JustEat"
      @click=${explainPlatforms}
    >?</button>
  `,
  content: html`
    <form id=${FORM} class="stack">
      <fieldset class="takeaway-choice">
        <legend>${spokenLabel('Metodo', 'How')}</legend>
        ${choice('metodo_consegna', 'ritiro', html`🛍️ ${spokenLabel('Ritiro al Banco', 'Collection')}`, true)}
        ${choice('metodo_consegna', 'consegna', html`🛵 ${spokenLabel('Consegna a Domicilio', 'Delivery')}`)}
      </fieldset>
      <fieldset class="takeaway-choice">
        <legend>${spokenLabel('Stato Pagamento', 'Payment')}</legend>
        ${choice('stato_pagamento', 'da_pagare', html`❌ ${spokenLabel('DA PAGARE', 'TO PAY')}`, true)}
        ${choice('stato_pagamento', 'pagato', html`✅ ${spokenLabel('GIÀ PAGATO (Online/App)', 'PAID (online/app)')}`)}
      </fieldset>
      <label class="field">
        <span>${spokenLabel('Nome Cliente / ID App *', 'Customer / app order no. *')}</span>
        <input
          id="asporto-nome"
          name="cliente_nome"
          autocomplete="off"
          placeholder="Es. Mario Rossi o GLOVO #123"
          data-english-placeholder="E.g. John Smith or GLOVO #123"
        />
      </label>
      <div class="pair">
        <label class="field"><span>${spokenLabel('Data *', 'Day *')}</span><input name="data_ritiro" type="date" data-ahead max=${LAST_DAY} /></label>
        <label class="field"><span>${spokenLabel('Orario *', 'Time *')}</span><input name="orario_ritiro" type="time" @input=${deriveDay} /></label>
      </div>
      <label class="field">
        <span>${spokenLabel('Telefono', 'Phone')}</span>
        <input name="cliente_telefono" type="text" inputmode="tel" autocomplete="off" placeholder="Opzionale" data-english-placeholder="Optional" />
      </label>
      <fieldset id="asporto-consegna" class="stack hidden">
        <legend>📍 ${spokenLabel('Dati di Consegna', 'Delivery')}</legend>
        <input name="indirizzo_via" autocomplete="off" placeholder="Via e Numero Civico" data-english-placeholder="Street and number" aria-label="Via e Numero Civico" data-english-aria-label="Street and number" />
        <div class="pair">
          <input name="indirizzo_citofono" autocomplete="off" placeholder="Nome sul Citofono" data-english-placeholder="Name on the bell" aria-label="Nome sul Citofono" data-english-aria-label="Name on the bell" />
          <input name="indirizzo_piano" autocomplete="off" placeholder="Piano" data-english-placeholder="Floor" aria-label="Piano" data-english-aria-label="Floor" />
        </div>
        <input
          name="indirizzo_note"
          autocomplete="off"
          placeholder="Note per il fattorino (es. Non funziona campanello)"
          data-english-placeholder="Notes for the rider (e.g. the bell is broken)"
          aria-label="Note per il fattorino"
          data-english-aria-label="Notes for the rider"
        />
      </fieldset>
    </form>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" data-i18n="js_annulla_btn" @click=${closeCustomer}></button>
      <button id="btn-asporto-avvia" type="button" class="btn" @click=${avviaComandaAsporto}>
        ${spokenLabel('Procedi al Menu ➔', 'Choose the dishes ➔')}
      </button>
      <button id="btn-asporto-salva" type="button" class="btn hidden" form=${FORM} @click=${salvaAggiornamentoDatiAsporto}>
        💾 ${spokenLabel('Salva Modifiche', 'Save')}
      </button>
    </div>
  `,
  close: closeCustomer,
};

const form = () => field<HTMLFormElement>(FORM);

const entered = () =>
  Object.fromEntries(
    [...new FormData(form())].map(([name, value]) => [name, String(value).trim()]),
  ) as Customer;

/** Fills the form with the customer's data. Setting `value` on a group of radio buttons selects one of them. */
function fill(customer: Partial<Customer>) {
  for (const [name, value] of Object.entries(customer))
    (form().elements.namedItem(name) as HTMLInputElement).value = value;
  showAddress();
}

/**
 * The day that the form has filled in by itself. If the time changes, the form may replace this day, but not one that
 * the user has chosen.
 */
let automaticDay = '';

/** Derives the day from the time, unless the user chose one. */
function deriveDay() {
  const day = form().elements.namedItem('data_ritiro') as HTMLInputElement;
  if (day.value !== automaticDay) return;
  automaticDay = dayOfTime(entered().orario_ritiro);
  day.value = automaticDay;
}

function showAddress() {
  show('asporto-consegna', entered().metodo_consegna === 'consegna');
}

export function closeCustomer() {
  if (isDisplayed(DIALOG)) dismiss(DIALOG);
}

function open(id: string | null) {
  editing.ID_ASPORTO_IN_MODIFICA = id;
  show('btn-asporto-avvia', !id);
  show('btn-asporto-salva', Boolean(id));
  openSheet(DIALOG, 'asporto-nome');
}

const EMPTY_CUSTOMER = {
  cliente_nome: '',
  orario_ritiro: '',
  cliente_telefono: '',
  indirizzo_via: '',
  indirizzo_citofono: '',
  indirizzo_piano: '',
  indirizzo_note: '',
  // A new order starts as unpaid, even if the last one was paid in an app.
  stato_pagamento: 'da_pagare',
} as const;

/** Collection or delivery, as in the last new order. Editing another order does not change it. */
let lastMethod: Customer['metodo_consegna'] = 'ritiro';

export function apriNuovoAsporto() {
  automaticDay = calendarDay();
  fill({ ...EMPTY_CUSTOMER, metodo_consegna: lastMethod, data_ritiro: automaticDay });
  open(null);
}

export function apriModificaDatiAsporto(id: string) {
  const order = openOrder(id);
  if (!order) return;
  storedCustomer = customerOf(order);
  fill(storedCustomer);
  automaticDay = automaticDayOf(storedCustomer.data_ritiro, storedCustomer.orario_ritiro);
  open(id);
}

/**
 * Closes the customer form, and opens the order dialog to choose dishes. Without a time, the order is due as soon as
 * possible.
 */
export function avviaComandaAsporto() {
  // A half-typed time is empty for the page, and the order would be for now.
  if (!form().reportValidity()) return;
  // The form may have been open since yesterday: update the day.
  if (!entered().orario_ritiro) deriveDay();
  const typed = entered();
  if (typed.metodo_consegna === 'consegna' && !typed.indirizzo_via)
    return showCustomAlert(
      spoken(
        html`Inserisci l'indirizzo per la consegna a domicilio.`,
        html`Enter the address for the delivery.`,
      ),
      spoken('Indirizzo Mancante', 'No address'),
      '📍',
    );
  lastMethod = typed.metodo_consegna;
  closeCustomer();
  openForCustomer(
    {
      ...typed,
      cliente_nome: typed.cliente_nome || 'Al Banco',
      data_ritiro: typed.data_ritiro || calendarDay(),
      orario_ritiro: typed.orario_ritiro || timeText(+storeNow(), 'it'),
    },
    !typed.orario_ritiro,
  );
}

export async function salvaAggiornamentoDatiAsporto() {
  const store = openStore();
  const id = editing.ID_ASPORTO_IN_MODIFICA;
  if (!store || !id || !form().reportValidity()) return;
  const typed = entered();
  if (!typed.cliente_nome || !typed.orario_ritiro)
    return showCustomAlert(
      spoken(html`Inserisci Nome e Orario.`, html`Enter a name and a time.`),
      spoken('Dati Mancanti', 'Something is missing'),
      '⚠️',
    );
  typed.data_ritiro ||= calendarDay();
  const opened = storedCustomer!;
  let calledBefore = '';
  const print = (order: OpenOrder) =>
    order.tavolo !== calledBefore && tellKitchen(store, order, { says: 'MODIFICA', calledBefore });
  const isStored = await save({
    button: 'btn-asporto-salva',
    write: () => changeOrder(store, id, withTyped, print),
    failed: () =>
      showCustomAlert(
        spoken(html`Errore salvataggio dati.`, html`The changes could not be saved.`),
        text('js_errore'),
        '❌',
      ),
  });
  if (isStored && id === editing.ID_ASPORTO_IN_MODIFICA) closeCustomer();

  function withTyped(order: Order) {
    const stored = customerOf(order);
    calledBefore = takeawayLabel(stored);
    const kept = Object.entries(stored).filter(([name]) => isUntouched(name as keyof Customer));
    const customer: Customer = { ...typed, ...Object.fromEntries(kept) };
    const { stato_pagamento: payment } = customer;
    return {
      ...(payment !== stored.stato_pagamento && paymentOf(order, payment)),
      ...customer,
      tavolo: takeawayLabel(customer),
    };
  }

  function isUntouched(name: keyof Customer) {
    return typed[name] === opened[name];
  }
}
