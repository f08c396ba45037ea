import type { Subsystem } from '../frame/subsystem';
import './printing.css';
import { exposeValues } from '../ground/globals';
import { printable } from '../ordering/tickets';
import {
  aggiornaIconaStampaUI,
  apriModaleImpostazioniStampa,
  device,
  printModeSheet,
  salvaImpostazioniStampa,
} from './print-mode';
import { eseguiInvioReteLocale, inviaStampaNativaAPK, smistaStampaFisica } from './print-routing';
import {
  addLocalePrinter,
  editedPlace,
  editLocalePrinter,
  printerCard,
  removeLocalePrinter,
  renderPrintersList,
  showPrintQueue,
} from './printer-card';
import { CONFIG_PRINTERS, LAST_PRINTERS_LOCALE, loadPrintersConfig } from './printer-record';
import { apriAnteprimaMenuDigitale, apriAnteprimaMenuNoQR, stampaQRTavoli } from './table-cards';

/** Tickets, table cards with QR codes, and printers. */
export const printing = {
  storeCards: { 'loc-config-stampanti-card': printerCard },
  sheets: [printModeSheet],
  storeValues: { CONFIG_PRINTERS },
  operations: {
    loadPrintersConfig,
    showPrintQueue,
    apriModaleImpostazioniStampa,
    stampaQRTavoli,
    apriAnteprimaMenuDigitale,
    apriAnteprimaMenuNoQR,
  },
  outside: {
    renderPrintersList,
    addLocalePrinter,
    editLocalePrinter,
    removeLocalePrinter,
    get PRINTER_EDIT_INDEX() {
      return editedPlace();
    },
    get LAST_PRINTERS_LOCALE() {
      return LAST_PRINTERS_LOCALE;
    },
    salvaImpostazioniStampa,
    aggiornaIconaStampaUI,
    smistaStampaFisica,
    eseguiInvioReteLocale,
    inviaStampaNativaAPK,
    sanificaTesto: printable,
  },
  ready() {
    exposeValues(device);
    CONFIG_PRINTERS.whenSet(renderPrintersList);
    aggiornaIconaStampaUI();
  },
} satisfies Subsystem;
