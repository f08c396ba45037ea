import type { Subsystem } from '../frame/subsystem';
import './allergens.css';
import { catalogue as products } from '../goods/product-record';
import { isDisplayed } from '../ground/page';
import { offeredSheets, sheets } from './catalogue';
import {
  catalogueView,
  deleteGlobalAllergene,
  loadGlobalAllergeniList,
  openAllergeniManagement,
  showCatalogue,
} from './catalogue-view';
import { renderEuAllergens } from './declaration-boxes';
import { EU_ALLERGENS } from './eu-allergens';
import { applyRecipeComposition, filterRecipeBuilder } from './recipe-builder';
import {
  applyWarehouseLink,
  cancelAlgEdit,
  currentAlgMode,
  editedSheet,
  editGlobalAllergene,
  handleAlgCategoryChange,
  resetAlgForm,
  saveGlobalAllergene,
  switchAlgMode,
  unlockWarehouseLink,
} from './sheet-form';
import { printSingleAllergene } from './sheet-pdf';
import {
  CURRENT_LOCAL_ALG_CAT_FILTER,
  filterLocalAllergeni,
  linkAllergeneToLocale,
  loadLocalAllergeni,
  offerSheets,
  removeAllergeneFromLocale,
  renderLocalAllergeniList,
  setLocalAlgCatFilter,
  storeScreen,
} from './store-screen';
import { compareWithCatalogue, LOCAL_ALLERGENI_DATA, soldProducts } from './store-sheets';
import { refreshViewer, visualizzaAllergene } from './viewer';

/** The group's allergen sheets, and the stores' copies of them. */
export const allergens = {
  screens: [
    {
      mode: 'allergeni',
      heading: ['doc_tab_allergeni', '🌾 Menù e Allergeni'],
      content: storeScreen,
      opened: loadLocalAllergeni,
    },
  ],
  managementViews: [catalogueView],
  storeValues: { LOCAL_ALLERGENI_DATA },
  outside: {
    EU_ALLERGENS,
    openAllergeniManagement,
    renderEuAllergens,
    switchAlgMode,
    handleAlgCategoryChange,
    applyWarehouseLink,
    filterRecipeBuilder,
    applyRecipeComposition,
    resetAlgForm,
    loadGlobalAllergeniList,
    editGlobalAllergene,
    saveGlobalAllergene,
    cancelAlgEdit,
    deleteGlobalAllergene,
    get currentAlgMode() {
      return currentAlgMode;
    },
    get editingAlgId() {
      return editedSheet();
    },
    get ALGERGEN_MASTER_CATALOG() {
      return Object.fromEntries(offeredSheets().map((sheet) => [sheet.id, sheet]));
    },
    visualizzaAllergene,
    printSingleAllergene,
    loadLocalAllergeni,
    filterLocalAllergeni,
    renderLocalAllergeniList,
    setLocalAlgCatFilter,
    linkAllergeneToLocale,
    removeAllergeneFromLocale,
    get CURRENT_LOCAL_ALG_CAT_FILTER() {
      return CURRENT_LOCAL_ALG_CAT_FILTER;
    },
  },
  ready() {
    for (const show of [showCatalogue, compareWithCatalogue, refreshViewer]) sheets.whenChanged(show);
    sheets.whenChanged(() => isDisplayed('mode-allergeni') && offerSheets());
    products.whenChanged(unlockWarehouseLink);
    LOCAL_ALLERGENI_DATA.whenSet(filterLocalAllergeni);
    soldProducts.whenSet(filterLocalAllergeni);
  },
} satisfies Subsystem;
