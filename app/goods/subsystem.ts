import type { Subsystem } from '../frame/subsystem';
import { keepDaily } from '../ground/page';
import { whenStoreIsLeft } from '../ground/state';
import { addUnsavedCheck } from '../shell/unsaved';
import { addToCart, CART_ITEMS, removeFromCart, renderCart, updateCartInputUI } from './cart';
import { generateNonConformancePDF } from './complaint-letter';
import { generateSAAlboFornitoriPDF } from './rating-print';
import { loadAlboFornitori, loadSAAlboFornitori, ratingView } from './rating-view';
import { initMerciUI, resetMerciForm, toggleVehicleUI } from './receipt-form';
import {
  applyMerciFilters,
  LOCAL_MERCI_DATA,
  loadRegistroMerci,
  receiptsView,
  updateMerciFilterOptions,
} from './receipt-register';
import { executeFinalCartSave } from './receipt-saving';
import { receiptScreen, saveCartTotal } from './receipt-screen';
import {
  addLocaleCheck,
  addLocaleSupplier,
  addLocaleType,
  forgetTypeWithoutTemperature,
  receiptSettingsCard,
  removeLocaleItem,
  renderLocaleMerciConfig,
  saveLocaleMerciConfig,
  toggleLocaleTempInput,
} from './receipt-settings-card';
import {
  CONFIG_MERCI,
  forgetMerciConfig,
  loadMerciConfig,
  merciLoaded,
  saveLocaleMerciDefault,
} from './receipt-settings-record';
import {
  closeNcMerciModal,
  confirmAndSaveNcMerci,
  PENDING_CART_PAYLOAD,
  returnDialog,
} from './return-dialog';
import { loadMerciToday } from './todays-receipts';

/** The goods that a store receives. */
export const goods = {
  screens: [
    {
      mode: 'merci',
      heading: ['tab_ricevimento', '📦 Ricevimento'],
      content: receiptScreen,
      opened() {
        initMerciUI();
        // Read today's deliveries again: a tablet that is never switched off would still show yesterday's.
        loadMerciToday();
      },
    },
  ],
  storeCards: { 'loc-config-merci-card': receiptSettingsCard },
  registerViews: [receiptsView, ratingView],
  sheets: [returnDialog],
  storeValues: { CONFIG_MERCI, merciLoaded, CART_ITEMS, PENDING_CART_PAYLOAD, LOCAL_MERCI_DATA },
  operations: {
    loadMerciConfig,
    forgetMerciConfig,
    loadMerciToday,
  },
  outside: {
    renderLocaleMerciConfig,
    addLocaleSupplier,
    addLocaleType,
    addLocaleCheck,
    removeLocaleItem,
    toggleLocaleTempInput,
    saveLocaleMerciConfig,
    saveLocaleMerciDefault,
    initMerciUI,
    toggleVehicleUI,
    updateCartInputUI,
    addToCart,
    renderCart,
    removeFromCart,
    saveCartTotal,
    executeFinalCartSave,
    resetMerciForm,
    closeNcMerciModal,
    confirmAndSaveNcMerci,
    generateNonConformancePDF,
    loadRegistroMerci,
    updateMerciFilterOptions,
    applyMerciFilters,
    loadAlboFornitori,
    loadSAAlboFornitori,
    generateSAAlboFornitoriPDF,
  },
  ready() {
    CONFIG_MERCI.whenSet(renderLocaleMerciConfig);
    CONFIG_MERCI.whenSet(initMerciUI);
    CONFIG_MERCI.whenSet(updateMerciFilterOptions);
    whenStoreIsLeft(forgetTypeWithoutTemperature);
    CART_ITEMS.whenSet(renderCart);
    addUnsavedCheck(() => CART_ITEMS.value.length > 0);
    keepDaily('merci-list-today', loadMerciToday);
  },
} satisfies Subsystem;
