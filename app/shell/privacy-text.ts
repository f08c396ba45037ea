/*
 * Builds the privacy notice as a layer of the page and fills in the company that is responsible
 * for the data. The template holds hardly any words: its elements carry dictionary keys in
 * `data-i18n`, many of them composed from a number or a module name. `drawPrivacyText` has to run
 * first, since `nameDataController` writes into elements that the template creates. The company's
 * details can be set again later without drawing the notice anew.
 */
import { html, type TemplateResult } from 'lit-html';
import { element, show, write } from '../ground/page';
import { drawLayer } from './layers';
import { closeSheet } from './sheets';
import './privacy-text.css';

/** Adds the hidden privacy notice to the page. */
export function drawPrivacyText() {
  drawLayer('privacy-modal', notice());
  element('btn-privacy-close')?.addEventListener('click', () => closeSheet('privacy-modal'));
  // Forwards the click instead of closing the sheet itself, so whatever else listens to the close
  // button also runs for the ×.
  element('privacy-close-x')?.addEventListener('click', () => element('btn-privacy-close')?.click());
}

/** Names the data controller in the notice. Without the company's name, the notice only speaks of "the company". */
export function nameDataController(company: {
  ragione_sociale?: string;
  piva?: string;
  sede_legale?: string;
}) {
  // Missing values are written as empty texts, so that nothing remains of a company named earlier.
  write('privacy-controller-name', company.ragione_sociale ?? '');
  write('privacy-controller-piva', company.piva ?? '');
  write('privacy-controller-seat', company.sede_legale ?? '');
  // This hides the whole list, including its rows. With `{ piva: '123' }` alone, the row for the
  // number is switched on below, but stays invisible inside the hidden list. An empty name counts
  // as missing, too.
  show('privacy-controller', Boolean(company.ragione_sociale));
  show('privacy-controller-piva-row', Boolean(company.piva));
  show('privacy-controller-seat-row', Boolean(company.sede_legale));
}

/**
 * A function, since it uses constants that are declared further down: they have their values by
 * the time `drawPrivacyText` calls it, but not yet while the module is loading.
 */
const notice = () => html`
  <section class="sheet privacy" role="dialog" aria-modal="true" aria-labelledby="privacy-title" tabindex="-1">
    <header class="toolbar">
      <h2 id="privacy-title" class="push" data-i18n="privacy_titolo"></h2>
      <button id="privacy-close-x" type="button" class="btn btn-quiet btn-icon" data-cross aria-labelledby="btn-privacy-close">×</button>
    </header>

    <div class="notice">
      <h3 data-i18n="privacy_perimetro_titolo"></h3>
      <p data-i18n="privacy_perimetro_desc"></p>
      <ul class="privacy-modules">${MODULES.map((module) => html`<li data-i18n="priv_mod_${module}"></li>`)}</ul>
    </div>

    ${section(1, controller)}
    ${section(
      2,
      html`
        <ul>${[1, 2, 3, 4, 5, 6, 7, 8, 9].map((item) => titled(`privacy_li_${item}`))}</ul>
        <p>${[1, 2, 3, 4].map((part) => html`<span data-i18n="privacy_li2_${part}"></span> `)}</p>
      `,
    )}
    ${section(
      3,
      html`
        <ul>
          <li data-i18n="privacy_li3_1"></li>
          ${titled('privacy_li3_2', html`<span data-i18n="privacy_li3_2"></span>`)}
          ${titled('privacy_li3_3', html`<span data-i18n="privacy_li3_3"></span>`)}
          ${titled('privacy_li3_4')}
        </ul>
        <p data-i18n="privacy_p3_nota"></p>
        <p data-i18n="privacy_nota_statuto"></p>
      `,
    )}
    ${section(4, html`<ul>${[1, 2, 3].map((item) => titled(`privacy_li4_${item}`))}</ul>`)}
    ${section(
      5,
      html`
        <ul>
          <li data-i18n="privacy_li5_1"></li>
          <li data-i18n="privacy_li5_2"></li>
        </ul>
        <h4 data-i18n="privacy_p5_nota"></h4>
        <p data-i18n="privacy_p5_nota_1"></p>
        <p data-i18n="privacy_p5_nota_2"></p>
      `,
    )}
    ${section(
      6,
      html`
        <ul>
          <li data-i18n="privacy_li6_1"></li>
          <li data-i18n="privacy_li6_2"></li>
          <li>
            <span data-i18n="privacy_li6_3"></span>
            <ul>
              <li data-i18n="privacy_li6_3_pt1"></li>
              <li data-i18n="privacy_li6_3_pt2"></li>
            </ul>
          </li>
          <li data-i18n="privacy_li6_4"></li>
        </ul>
      `,
    )}

    <footer class="toolbar">
      <button id="btn-privacy-close" type="button" class="btn btn-quiet" data-i18n="privacy_btn_chiudi"></button>
      <button id="btn-privacy-leave" type="button" class="btn btn-quiet hidden" data-i18n="topbar_esci"></button>
      <button id="btn-privacy-accept" type="button" class="btn hidden" data-i18n="privacy_btn_accetta"></button>
    </footer>
  </section>
`;

/**
 * Each entry becomes a list item whose key is `priv_mod_` and the entry, such as `priv_mod_haccp`.
 * A new entry therefore needs a dictionary text under that key. The items appear in this order.
 */
const MODULES = [
  'haccp',
  'iot',
  'merci',
  'allergeni',
  'buffet',
  'scarti',
  'pulizie',
  'tamponi',
  'legionella',
  'pest',
  'sds',
  'gas',
  'oliosmalt',
  'lavanderia',
  'rooms',
  'ticket',
  'chat',
  'attestati',
];

/**
 * The number selects both the heading and the first paragraph: 3 gives `privacy_h3` and
 * `privacy_p3`. Renumbering a section therefore also changes its texts, while the keys inside
 * `content` stay as they are.
 */
const section = (number: number, content: TemplateResult) => html`
  <h3 data-i18n="privacy_h${number}"></h3>
  <p data-i18n="privacy_p${number}"></p>
  ${content}
`;

/**
 * One key gives two texts: `privacy_li_1` becomes `privacy_li_1_tit` in bold and
 * `privacy_li_1_desc` after the colon. `more` follows in the same list item, and nothing is drawn
 * if it is left out.
 */
const titled = (key: string, more?: TemplateResult) => html`
  <li><strong data-i18n="${key}_tit"></strong>: <span data-i18n="${key}_desc"></span> ${more}</li>
`;

/**
 * Hidden at first, so that no labels without values appear before `nameDataController` has
 * received a company name. The two inner rows have their own IDs because each can be missing
 * independently of the other.
 */
const controller = html`
  <dl id="privacy-controller" class="hidden">
    <dt data-i18n="opt_ragione_sociale"></dt>
    <dd id="privacy-controller-name"></dd>
    <div id="privacy-controller-piva-row">
      <dt data-i18n="opt_piva_cf"></dt>
      <dd id="privacy-controller-piva"></dd>
    </div>
    <div id="privacy-controller-seat-row">
      <dt data-i18n="opt_sede_legale"></dt>
      <dd id="privacy-controller-seat"></dd>
    </div>
  </dl>
`;
