import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';
import { suppliers } from './supplier-record';
import { populateSupplierDropdowns } from './supplier-selects';

/** Goods receipt, suppliers and waste. */
export const goods = {
  screens: [
    { mode: 'merci', heading: ['tab_ricevimento', '📦 Ricevimento'] },
    { mode: 'scarti', heading: ['tab_scarti', '🗑️ Scarti & Sprechi'] },
  ],
  registerViews: [
    {
      id: 'merci',
      tab: { id: 'btn-reg-merci', icon: '📦', name: 'reg_tab_ricevimenti' },
      content: STILL_TO_COME,
      ofPeriod: true,
      load() {},
    },
    {
      id: 'fornitori',
      tab: { id: 'btn-reg-fornitori', icon: '🏆', name: 'reg_tab_fornitori' },
      content: STILL_TO_COME,
      ofPeriod: false,
      load() {},
    },
  ],
  operations: {
    loadGlobalSuppliers: () => suppliers.follow().catch(console.warn),
  },
  outside: {
    populateSupplierDropdowns,
    get GLOBAL_SUPPLIERS_CACHE() {
      return suppliers.records;
    },
  },
  ready() {
    suppliers.whenChanged(populateSupplierDropdowns);
  },
} satisfies Subsystem;
