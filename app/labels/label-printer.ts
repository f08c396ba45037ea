import { html } from 'lit-html';
import { workingStore } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { asBase64, canReachPrinters, sendToPrinter } from '../shell/printer';
import { LABEL_PRINTER_IP, readLabelPrinter } from './store-label-record';

/**
 * Sends a print job to the store's label printer. If the printer does not answer, the user sees an error message that
 * ends with `advice`.
 */
export async function sendToLabelPrinter(job: Uint8Array, advice = '') {
  if (!canReachPrinters())
    return showCustomAlert(
      html`${spoken('Plugin TCP non trovato.', 'Direct printing only works in the Android app.')}`,
      spoken('Errore Build', 'Cannot Print Here'),
      '❌',
    );
  const store = workingStore();
  const address = LABEL_PRINTER_IP.value || (store && (await readLabelPrinter(store)));
  if (!address)
    return showCustomAlert(
      html`${spoken(
        "Non hai ancora configurato l'IP della stampante per questo store. Vai in 'Configura Store' e inseriscilo per poter stampare.",
        "You have not set the printer's IP for this store yet. Go to 'Configure Store' and enter it to print.",
      )}`,
      spoken('IP Mancante', 'Missing IP'),
    );
  try {
    await sendToPrinter(address, asBase64(job));
  } catch (error) {
    console.warn(error);
    await showCustomAlert(
      html`${spoken("Stampante irraggiungibile all'IP: ", 'Printer unreachable at IP: ')}${address}${advice}`,
      spoken('Rete Offline', 'Printer Offline'),
      '❌',
    );
  }
}
