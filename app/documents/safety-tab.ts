/*
 * Holds the three safety tabs of a store and loads the one that is open. `initSicurezzaUI` starts
 * or refreshes the view: it proposes the delivery date and then switches to the tab in
 * `currentSicurezzaTab`. Each switch ends in `loadSicurezzaDati`, so a list is read when its tab
 * opens.
 */
import { html } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { element, hide, show } from '../ground/page';
import { workingStore } from '../ground/state';
import { label } from '../shell/dictionary';
import { deliveriesTab, proposeToday, showDeliveries } from './safety-deliveries';
import { safetyItemsTab, showSafetyItems } from './safety-items';
import { safetyPapersTab, showSafetyPapers } from './safety-papers';

/**
 * Each name is also the ending of two ids: `dpi` belongs to the button `btn-sic-dpi` and the panel
 * `sic-dpi`. A new part needs both.
 */
type Part = 'presidi' | 'dpi' | 'docs';

/** The open tab. It stays open when the user changes to another store. */
export let currentSicurezzaTab: Part = 'presidi';

/** A store's records on safety at work. */
export const safetyTab = html`
  <header class="toolbar paper-head">
    <div class="push">
      <h2>🛡️ ${label('doc_sicurezza_titolo')}</h2>
      <p class="muted small">${label('doc_sicurezza_desc')}</p>
    </div>
    <button type="button" class="btn btn-quiet sign-on-phone" @click=${initSicurezzaUI}>🔄 ${label('doc_sicurezza_aggiorna')}</button>
  </header>
  <nav id="doc-sic-tabs-container" class="tabs" data-i18n-label="doc_sicurezza_titolo">
    <button id="btn-sic-presidi" type="button" class="tab active" @click=${() => switchSicurezzaTab('presidi')}>
      🧯 ${label('doc_tab_sic_presidi')}
    </button>
    <button id="btn-sic-dpi" type="button" class="tab" @click=${() => switchSicurezzaTab('dpi')}>
      🧤 ${label('doc_tab_sic_dpi')}
    </button>
    <button id="btn-sic-docs" type="button" class="tab" @click=${() => switchSicurezzaTab('docs')}>
      📄 ${label('doc_tab_sic_archivio')}
    </button>
  </nav>
  <div id="sic-presidi">${safetyItemsTab}</div>
  <div id="sic-dpi" class="hidden">${deliveriesTab}</div>
  <div id="sic-docs" class="hidden">${safetyPapersTab}</div>
`;

export function initSicurezzaUI() {
  if (!workingStore()) return;
  proposeToday();
  switchSicurezzaTab(currentSicurezzaTab);
}

export function switchSicurezzaTab(part: Part) {
  // Must come before the loading below, which reads this variable to choose the list.
  currentSicurezzaTab = part;
  markTab(element(`btn-sic-${part}`)!);
  // Hides all three panels first, so the previous tab need not be known.
  hide('sic-presidi', 'sic-dpi', 'sic-docs');
  show(`sic-${part}`);
  loadSicurezzaDati();
}

export function loadSicurezzaDati() {
  const store = workingStore();
  if (!store) return;
  // Needs an entry for each `Part`, since the lookup is called without a check.
  const parts = { presidi: showSafetyItems, dpi: showDeliveries, docs: showSafetyPapers };
  parts[currentSicurezzaTab](store);
}
