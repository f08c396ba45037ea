import { html, nothing, render } from 'lit-html';
import { formButtons } from '../frame/group-view';
import { without } from '../ground/list-changes';
import { element, emptyFields, field } from '../ground/page';
import { openStore, whenStoreIsLeft } from '../ground/state';
import type { Printer } from '../ordering/tickets';
import { showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { spoken, spokenLabel, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { CONFIG_PRINTERS, changePrinters } from './printer-record';
import { DESTINATIONS, withPrinter } from './printer-table';
import { countWaiting } from './queue-record';

const NAME = 'printer-name';
const ADDRESS = 'printer-ip';
const BUTTON = 'btn-add-printer';

/** Printer settings in a store's configuration. */
export const printerCard = html`
  <p class="muted small">
    ${spokenLabel(
      'Aggiungi le stampanti termiche di rete e associale ai reparti KDS.',
      'Add the thermal network printers and assign them to the kitchen stations.',
    )}
  </p>
  <form class="stack" novalidate @submit=${addLocalePrinter}>
    <div class="fields">
      <label class="field">
        <span>${spokenLabel('Nome Stampante *', 'Printer name *')}</span>
        <input id=${NAME} type="text" autocomplete="off" placeholder="Es. Cucina Principale" data-english-placeholder="E.g. Main Kitchen" />
      </label>
      <label class="field">
        <span>${spokenLabel('Indirizzo IP *', 'IP address *')}</span>
        <input id=${ADDRESS} type="text" autocomplete="off" spellcheck="false" placeholder="192.168.1.100" />
      </label>
    </div>
    <fieldset>
      <legend>${spokenLabel('Destinazioni KDS / Partite Associate *', 'Stations that it prints for *')}</legend>
      <div id="printer-stations" class="printer-stations">
        ${DESTINATIONS.map(
          ([id, sign, name]) => html`
            <label><input type="checkbox" value=${id} /><span>${sign} ${name}</span></label>
          `,
        )}
      </div>
    </fieldset>
    ${formButtons(BUTTON, {
      adds: spokenLabel('Aggiungi Stampante', 'Add printer'),
      changes: spokenLabel('Salva Modifiche', 'Save changes'),
      cancel: cancelEdit,
    })}
  </form>
  <h4>${spokenLabel('Stampanti Configurate', 'Printers of this store')}</h4>
  <div id="printers-list"></div>
  <h4>${spokenLabel('Coda del Web Server', 'Print queue')}</h4>
  <p id="print-queue" role="status"></p>
`;

/** Shows how many tickets wait. If the number keeps growing, nothing prints them. */
export async function showPrintQueue() {
  const store = openStore();
  if (!store) return;
  const place = element('print-queue')!;
  render(nothing, place);
  const count = await countWaiting(store).catch(console.warn);
  if (store !== openStore()) return;
  const waiting =
    count === undefined
      ? spoken('Senza rete non si sa quante aspettano.', 'Without a network the number waiting is unknown.')
      : html`${spoken('In attesa di stampa adesso:', 'Waiting to be printed now:')} <b>${count}</b>`;
  render(waiting, place);
}

const boxes = () => [
  ...element('printer-stations')!.querySelectorAll<HTMLInputElement>('input[type="checkbox"]'),
];

/** The printer in the form, as it was before editing. */
let edited: Printer | null = null;

const isEdited = ({ name, ip }: Printer) => name === edited?.name && ip === edited.ip;

/** The edited printer's index in the list, or `null`. */
export function editedPlace() {
  const place = CONFIG_PRINTERS.value.findIndex(isEdited);
  return place < 0 ? null : place;
}

function edit(printer: Printer | null) {
  edited = printer;
  field(NAME).form!.classList.toggle('editing', printer !== null);
  renderPrintersList();
}

function cancelEdit() {
  edit(null);
  emptyForm();
}

function fillForm({ name, ip, partite }: Printer) {
  field(NAME).value = name;
  field(ADDRESS).value = ip;
  for (const box of boxes()) box.checked = partite.includes(box.value);
}

const emptyForm = () => emptyFields(field(NAME).form!);

whenStoreIsLeft(() => element(NAME) && cancelEdit());

export function renderPrintersList() {
  const place = element('printers-list');
  if (!place) return;
  const printers = CONFIG_PRINTERS.value;
  render(
    printers.length
      ? html`<ul class="list">${printers.map(row)}</ul>`
      : html`<p class="empty">${spoken('Nessuna stampante configurata.', 'No printer yet.')}</p>`,
    place,
  );
}

function row(printer: Printer, position: number) {
  const { name, ip, partite } = printer;
  const called = name || spoken('Sconosciuta', 'Unknown');
  const stations = partite
    .filter(Boolean)
    .map((station) => DESTINATIONS.find(([id]) => id === station)?.[2] ?? station);
  return html`
    <li class=${isEdited(printer) ? 'printer-edited' : nothing}>
      <div class="line-text push">
        <strong>${called}</strong>
        ${isEdited(printer) ? html`<span class="chip info">${spoken('IN MODIFICA', 'EDITING')}</span>` : nothing}
        <p class="muted small">IP: ${ip || spoken('Mancante', 'Missing')}</p>
        <p class="muted small">
          ${spoken('Partite:', 'Stations:')} ${stations.join(', ') || spoken('Nessuna', 'None')}
        </p>
      </div>
      ${rowButton('✏️', spoken('Modifica IP o Reparti', 'Edit address or stations'), called, () => editLocalePrinter(position))}
      ${rowButton('🗑️', spoken('Elimina', 'Delete'), called, () => removeLocalePrinter(position))}
    </li>
  `;
}

export function editLocalePrinter(position: number) {
  const printer = CONFIG_PRINTERS.value[position];
  if (!printer) return;
  edit(printer);
  fillForm(printer);
  field(ADDRESS).select();
}

const failed = (error: Error) => {
  console.warn(error);
  return showCustomAlert(spoken(html`Errore DB.`, html`It could not be saved.`), text('js_errore'), '❌');
};

export async function addLocalePrinter() {
  const store = openStore();
  if (!store)
    return showCustomAlert(
      spoken(html`Nessun locale operativo selezionato.`, html`No store is selected.`),
      text('js_errore'),
    );
  const printer = {
    name: field(NAME).value.trim(),
    ip: field(ADDRESS).value.replace(/\s/g, ''),
    partite: boxes().flatMap(({ checked, value }) => (checked ? [value] : [])),
  };
  const isMissing = (what: ReturnType<typeof html>) =>
    showCustomAlert(what, spoken('Dati Mancanti', 'Something is missing'), '⚠️');
  if (!printer.name || !printer.ip)
    return isMissing(
      spoken(
        html`Inserisci Nome e Indirizzo IP della stampante.`,
        html`Enter the name and the IP address of the printer.`,
      ),
    );
  if (!printer.partite.length)
    return isMissing(
      spoken(
        html`Seleziona almeno una destinazione KDS o la Cassa.`,
        html`Choose at least one station, or the till.`,
      ),
    );
  const former = edited ?? undefined;
  const saved = await save({
    button: BUTTON,
    write: () => changePrinters(store, (printers) => withPrinter(printers, printer, former)),
    empty: emptyForm,
    failed,
  });
  if (!saved) return;
  edit(null);
  showCustomAlert(
    spoken(html`Stampante aggiornata con successo!`, html`The printer has been saved!`),
    spoken('Fatto', 'Done'),
    '✅',
  );
}

export async function removeLocalePrinter(position: number) {
  const store = openStore();
  const printer = CONFIG_PRINTERS.value[position];
  if (!store || !printer) return;
  const isSure = await showCustomConfirm(
    spoken(
      html`Sei sicuro di voler rimuovere questa stampante?`,
      html`Do you really want to remove this printer?`,
    ),
    spoken('Rimuovi Stampante', 'Remove printer'),
    '🗑️',
  );
  if (!isSure) return;
  edit(null);
  await save({
    write: () => changePrinters(store, (printers) => without(printers, printer, position)),
    failed,
  });
}
