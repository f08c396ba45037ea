import { html } from 'lit-html';
import type { Subsystem } from '../../frame/subsystem';
import { stopOf } from '../../ground/listeners';
import { keepDaily } from '../../ground/page';
import { whenStoreIsLeft } from '../../ground/state';
import { label } from '../../shell/dictionary';
import { catalogue } from '../product-record';
import './waste.css';
import {
  calcScartoCostLive,
  filterScartiProducts,
  forgetTyped,
  refreshOffer,
  saveScarto,
  updateScartiCategoryFilter,
  wasteForm,
} from './waste-form';
import {
  applyScartiFilters,
  initScartiUI,
  LOCAL_SCARTI_DATA,
  loadScartiHistory,
  updateScartiKPIs,
  wasteLog,
} from './waste-log';
import { WASTE_SLOT } from './waste-record';

/** Waste: the products that a store throws away, and their cost. */
export const waste = {
  screens: [
    {
      mode: 'scarti',
      heading: ['tab_scarti', '🗑️ Scarti & Sprechi'],
      content: html`
        <p class="muted">${label('scarti_sottotitolo')}</p>
        <div class="managed waste">
          <div class="managed-form">${wasteForm}</div>
          <section class="stack" data-i18n-label="scarti_filtra_storico_testo">${wasteLog}</section>
        </div>
      `,
      opened: initScartiUI,
    },
  ],
  storeValues: { LOCAL_SCARTI_DATA },
  outside: {
    initScartiUI,
    updateScartiCategoryFilter,
    filterScartiProducts,
    calcScartoCostLive,
    saveScarto,
    loadScartiHistory,
    applyScartiFilters,
    updateScartiKPIs,
    get unsubScartiLogs() {
      return stopOf(WASTE_SLOT);
    },
  },
  ready() {
    for (const show of [applyScartiFilters, updateScartiKPIs]) LOCAL_SCARTI_DATA.whenSet(show);
    keepDaily('mode-scarti', loadScartiHistory);
    keepDaily('mode-scarti', updateScartiKPIs);
    catalogue.whenChanged(refreshOffer);
    whenStoreIsLeft(forgetTyped);
  },
} satisfies Subsystem;
