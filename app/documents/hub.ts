import { html } from 'lit-html';
import { hideAllScreens } from '../frame/screens';
import type { Screen } from '../frame/subsystem';
import { markTab, unmarkAllTabs } from '../frame/tab-marks';
import { element, focusOn, hide, show, write } from '../ground/page';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import { state, whenStoreIsLeft } from '../ground/state';
import { calendarDay } from '../shell/dates';
import { label, spokenLabel } from '../shell/dictionary';
import { storeRecord } from '../stores/store-record';
import { chemicalsTab, loadSDSData } from './chemicals-tab';
import { exportDocuments } from './export';
import { type HubTab, isPrinted, tabsOf } from './hub-tabs';
import { pestTab, showPestControl } from './pest-tab';
import { initSicurezzaUI, safetyTab } from './safety-tab';
import { loadMezzoDocsList, vehicleTab } from './vehicle-view';

/** A tab, or the staff's certificates, which can be printed although they have no tab. */
type Printable = HubTab | 'attestati';

/** What the print button exports: at first the staff's certificates, later the open tab. */
export let currentDocTab: Printable | null = 'attestati';

const TABS: HubTab[] = ['sds', 'sicurezza', 'pest', 'mezzo'];
const SCREEN = 'mode-documenti';

/** The screen with a store's documents. Users can open it without entering the store. */
export const hubScreen: Screen = {
  mode: 'documenti',
  heading: ['doc_titolo', '📁 Fascicolo Documenti'],
  content: html`
    <button type="button" class="btn btn-quiet sign-on-phone" @click=${closeDocumentiHub}>🔙 ${label('doc_btn_indietro_testo')}</button>
    <button id="btn-print-docs" type="button" class="btn btn-quiet sign-on-phone" @click=${printDocumentiPDF}>🖨️ ${label('doc_btn_stampa_testo')}</button>
    <p id="doc-store" class="muted"></p>
    <nav id="doc-tabs-container" class="tabs" aria-labelledby="heading-documenti">
      <button id="doc-tab-sds" type="button" class="tab" @click=${() => switchDocTab('sds')}>🧪 ${label('doc_tab_sds_testo')}</button>
      <button id="doc-tab-sicurezza" type="button" class="tab" @click=${() => switchDocTab('sicurezza')}>🛡️ ${label('doc_tab_sicurezza_testo')}</button>
      <button id="doc-tab-pest" type="button" class="tab" @click=${() => switchDocTab('pest')}>🐀 ${label('doc_tab_pest_testo')}</button>
      <button id="doc-tab-mezzo" type="button" class="tab" @click=${() => switchDocTab('mezzo')}>🚚 ${label('doc_tab_mezzo_testo')}</button>
    </nav>
    <p class="empty">
      ${spokenLabel('Questo locale non ha un fascicolo attivo.', 'This store has no active Documents File.')}
    </p>
    <section id="doc-content-sds" class="stack hidden">${chemicalsTab}</section>
    <section id="doc-content-pest" class="stack hidden">${pestTab}</section>
    <section id="doc-content-sicurezza" class="stack hidden">${safetyTab}</section>
    <section id="doc-content-mezzo" class="stack hidden" data-needs-server="true">${vehicleTab}</section>
  `,
};

/** Day and store for which the documents were last opened. If either changes, typed texts are removed. */
let lastVisit = '';

export async function openDocumentiHub(store: string) {
  state.currentDocLocale = store;
  const visit = `${calendarDay()} ${store}`;
  if (visit !== lastVisit) for (const form of element(SCREEN)!.querySelectorAll('form')) form.reset();
  lastVisit = visit;
  write('topbar-locale-title', `📁 ${store}`);
  write('doc-store', `📍 ${store}`);
  show('topbar-locale-title');
  hideContent();
  const record = await readSoon(storeRecord(store)).catch(console.warn);
  // The user may have entered a store meanwhile, or opened another one's documents.
  if (state.currentDocLocale !== store) return;
  hide('location-select-card', 'superadmin-menu-card', 'app-tabs');
  hideAllScreens();
  show(SCREEN);
  const found = record?.data();
  if (found) {
    const tabs = tabsOf(found.type, found.features);
    for (const tab of TABS) show(`doc-tab-${tab}`, tabs.includes(tab));
    show('btn-print-docs');
    if (tabs[0]) switchDocTab(tabs[0]);
  }
  element('app')?.scrollTo(0, 0);
  focusOn('#heading-documenti');
}

const hideContent = () => hide(...TABS.map((tab) => `doc-content-${tab}`));

export function switchDocTab(tab: Printable) {
  currentDocTab = tab;
  show('btn-print-docs', isPrinted(tab));
  hideContent();
  show(`doc-content-${tab}`);
  const button = element(`doc-tab-${tab}`);
  if (button) markTab(button);
  else unmarkAllTabs();
  if (tab === 'sds') loadSDSData();
  else if (tab === 'sicurezza') initSicurezzaUI();
  else loadDocumentiData();
}

/** Reloads the open tab if it shows pest control or a vehicle's papers. */
export function loadDocumentiData() {
  const store = state.currentDocLocale;
  if (!store) return;
  if (currentDocTab === 'pest') {
    show('pest-admin-panel', may('managePapers'));
    show('btn-pest-map', may('managePapers'));
    showPestControl(store);
  }
  if (currentDocTab === 'mezzo') {
    show('mezzo-admin-panel', may('managePapers'));
    loadMezzoDocsList(store);
  }
}

/** Exports `currentDocTab` as a PDF file. */
export async function printDocumentiPDF() {
  if (state.currentDocLocale) await exportDocuments(state.currentDocLocale, currentDocTab);
}

export function closeDocumentiHub() {
  forgetHub();
  hide(SCREEN, 'topbar-locale-title');
  write('topbar-locale-title', '--');
  unmarkAllTabs();
  show('location-select-card');
  focusOn('#location-select-card h1');
}

function forgetHub() {
  if (!state.currentDocLocale) return;
  state.currentDocLocale = null;
  currentDocTab = null;
}

/** Forgets which documents are open when the user enters or leaves a store, or logs out. */
export const closeHubWithStore = () => whenStoreIsLeft(forgetHub);
