import { html } from 'lit-html';
import { field } from '../ground/page';
import { openStore } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { spoken, spokenLabel } from '../shell/dictionary';
import { save } from '../shell/saving';
import { followLabelPrinter, LABEL_PRINTER_IP, saveLabelPrinter } from './store-label-record';

const ADDRESS = 'local-label-printer-ip';
const BUTTON = 'btn-save-label-printer';

/** The form with the address of the store's label printer. */
export const printerCard = html`
  <form class="card stack" novalidate @submit=${salvaIPStampanteEtichette}>
    <header>
      <h2>🖨️ ${spokenLabel('Stampante Etichette di questo Store', "This Store's Label Printer")}</h2>
      <p class="muted">
        ${spokenLabel(
          "Inserisci l'indirizzo IP della stampante di etichette Wi-Fi dello store, per stampare direttamente da questo dispositivo.",
          "Enter the IP address of the store's Wi-Fi label printer, to print directly from this device.",
        )}
      </p>
    </header>
    <div class="toolbar">
      <input
        id=${ADDRESS}
        type="text"
        autocomplete="off"
        placeholder="es. 192.168.1.100"
        data-english-placeholder="e.g. 192.168.1.100"
        aria-label="Indirizzo IP"
        data-english-aria-label="IP address"
      />
      <button id=${BUTTON} type="submit" class="btn">💾 ${spokenLabel('Salva IP', 'Save IP')}</button>
    </div>
  </form>
`;

export function ascoltaIPStampanteEtichette() {
  const store = openStore();
  if (store) followLabelPrinter(store);
}

/** Shows the stored address even if it arrives late, but never overwrites what the user types. */
export const showPrinterAddress = () => {
  field(ADDRESS).defaultValue = LABEL_PRINTER_IP.value;
};

/** Discards what the user has typed, and shows the stored address of the label printer. */
export const forgetTypedAddress = () => field(ADDRESS).form!.reset();

export async function salvaIPStampanteEtichette() {
  const store = openStore();
  const address = field(ADDRESS).value.trim();
  if (!store || !address) return;
  const empty = () => store === openStore() && forgetTypedAddress();
  const saved = await save({ button: BUTTON, write: () => saveLabelPrinter(store, address), empty });
  if (saved)
    showCustomAlert(
      html`${spoken('Indirizzo IP salvato per questo Store!', 'IP address saved for this Store!')}`,
      spoken('Configurazione OK', 'Configuration OK'),
      '✅',
    );
}
