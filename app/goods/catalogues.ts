import type { Subsystem } from '../frame/subsystem';
import './group-view.css';
import {
  editedProduct,
  editGlobalProduct,
  loadGlobalSuppliersForDropdown,
  resetGlobalProductForm,
  saveGlobalProduct,
  unlockSupplier,
} from './product-form';
import {
  deleteGlobalProduct,
  filterGlobalProducts,
  loadGlobalProducts,
  openGlobalProductsManagement,
  productView,
  renderGlobalProductsList,
  showProducts,
} from './product-list';
import { catalogue } from './product-record';
import {
  editedSupplier,
  editGlobalSupplier,
  resetGlobalSupplierForm,
  saveGlobalSupplier,
} from './supplier-form';
import {
  deleteGlobalSupplier,
  filterGlobalSuppliers,
  loadGlobalSuppliers,
  openGlobalSuppliersManagement,
  renderGlobalSuppliersList,
  showSuppliers,
  supplierView,
} from './supplier-list';
import { suppliers } from './supplier-record';
import { populateSupplierDropdowns } from './supplier-selects';

/** The suppliers and products that all stores share. */
export const catalogues = {
  managementViews: [productView, supplierView],
  operations: {
    loadGlobalSuppliers,
  },
  outside: {
    openGlobalSuppliersManagement,
    renderGlobalSuppliersList,
    filterGlobalSuppliers,
    editGlobalSupplier,
    resetGlobalSupplierForm,
    saveGlobalSupplier,
    deleteGlobalSupplier,
    populateSupplierDropdowns,
    get GLOBAL_SUPPLIERS_CACHE() {
      return suppliers.records;
    },
    get EDITING_GLOBAL_SUPPLIER_ID() {
      return editedSupplier();
    },
    openGlobalProductsManagement,
    loadGlobalSuppliersForDropdown,
    loadGlobalProducts,
    renderGlobalProductsList,
    filterGlobalProducts,
    editGlobalProduct,
    resetGlobalProductForm,
    saveGlobalProduct,
    deleteGlobalProduct,
    get GLOBAL_PRODUCTS_CACHE() {
      return catalogue.records;
    },
    get EDITING_GLOBAL_PRODUCT_ID() {
      return editedProduct();
    },
  },
  ready() {
    for (const show of [showSuppliers, populateSupplierDropdowns, unlockSupplier])
      suppliers.whenChanged(show);
    catalogue.whenChanged(showProducts);
  },
} satisfies Subsystem;
