/*
 * Measures inside the page how long a tab takes to show its content. The table gives each tab's id
 * a place and words to look for; openScreen clicks the tab, then looks once per frame until they
 * are there or the time is up. Place and words are passed as arguments, because the function runs
 * in the page and cannot see this module.
 */
import type { Page } from '@playwright/test';

/** How to recognise each screen: a selector, and a text in the first element that matches. */
export const SCREENS: Record<string, [place: string, words: string]> = {
  'tab-dashboard': ['#mode-dashboard .day-line', 'Chiusura'],
  'tab-rilevazione': ['#mode-rilevazione .tile', 'Frigo'],
  'tab-labels': ['.label-product', 'Etichetta'],
  'tab-merci': ['#merci-list-today li', 'Rossi'],
  'tab-laundry': ['#laundry-registry-list li', 'Trattoria'],
  'tab-legionella': ['#legionella-content-area li', '61'],
  'tab-scarti': ['#mode-scarti .records li', 'Prodotto'],
  'tab-gas': ['#gas-stock article', 'CO2'],
  'tab-smaltimento': ['#olio-movements li', 'Fusto'],
  'tab-pulizie': ['.cleaning-column li', 'Mansione'],
  'tab-tamponi': ['#tamp-list li', 'Tagliere'],
  'tab-buffet': ['#buffet-active-list li', 'Insalata'],
  'tab-allergeni': ['#local-alg-list li', 'Piatto'],
  'tab-comande': ['.table-open', 'anna'],
  'tab-registro': ['#list li', 'Frigo'],
  'tab-report': ['#sa-history-list li', 'R'],
  'tab-opzioni': ['#config-locale-cards', ''],
};

/** Presses a tab, and returns the time until its content is visible, in ms. Returns `NaN` after 15 s. */
export const openScreen = (page: Page, tab: string) =>
  page.evaluate(
    ([tab, place, words]) =>
      new Promise<number>((done) => {
        const began = performance.now();
        document.getElementById(tab)!.click();
        const look = () => {
          const found = document.querySelector(place);
          // Only the first match counts. An empty text is found in every element, so for
          // tab-opzioni it is enough to be visible.
          const isThere = found?.checkVisibility() && found.textContent.includes(words);
          // The timeout usually lets the browser draw the current frame first, so that drawing is
          // part of the time.
          if (isThere) setTimeout(() => done(performance.now() - began));
          else if (performance.now() - began > 15_000) done(Number.NaN);
          else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
      }),
    [tab, ...SCREENS[tab]!] as const,
  );
