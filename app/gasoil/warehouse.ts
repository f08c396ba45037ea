import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { listThenForm } from '../frame/list-then-form';
import { element, refill, show } from '../ground/page';
import { isUnknown } from '../ground/stored';
import { label, text } from '../shell/dictionary';
import { safely } from '../shell/listed';
import { rowButton } from '../shell/row-button';
import { cylinderText, heldText, knownDate } from './cylinder-texts';
import { showGasCarichiHistory, showGasResiHistory } from './delivery-history';
import { gasStore, LOCAL_GAS_STOCK } from './gas-store';
import { gauge } from './gauge';
import { loadForm } from './load-form';
import { resoGasVuoti } from './return';
import {
  type Cylinder,
  capacityOf,
  type EmptyCylinder,
  emptiesOf,
  inOrder,
  isTank,
  levelOf,
  percentFull,
  type StockEntry,
} from './stock';
import { openGasAnagraficaModal, removeGasGiacenzaType, removeGasLotManually } from './stock-corrections';
import { rifornimentoBulk, scaricaBulk } from './tank';

/** The gas in stock, and the form for a new delivery. */
export const warehouse = listThenForm({
  list: html`
    <h2>📦 ${label('gas_situazione_magazzino_testo')}</h2>
    <div id="gas-stock" class="stack"></div>
  `,
  form: loadForm,
  add: label('gas_titolo_carico_testo'),
});

/**
 * Shows the current stock, and offers its kinds of cylinders in the form. If another store supplies the cylinders,
 * shows only the tanks.
 */
export function renderGasMagazzino() {
  const isServed = gasStore.value?.isServed ?? false;
  const gases = inOrder(LOCAL_GAS_STOCK.value);
  const cylinders = gases.filter(([name, entry]) => !isTank(name, entry));
  show('gas-load-form', !isServed);
  refill('gas-mag-tipo', [
    ['', text('js_gas_sel_solo_bomb')],
    ...(isServed ? [] : cylinders.map(([name]) => [name, name] as const)),
  ]);
  const shown = isServed ? gases.filter(([name, entry]) => isTank(name, entry)) : gases;
  const none = text(gasStore.value ? 'js_gas_anag_vuota' : 'js_caricamento');
  render(
    [
      isServed ? servedNotice() : shown.length ? nothing : html`<p class="empty">${none}</p>`,
      repeat(shown, ([name]) => name, safely(card)),
    ],
    element('gas-stock')!,
  );
}

const servedNotice = () => html`
  <section class="notice stack">
    <p>${text('js_gas_slave_msg')}</p>
    <button type="button" class="btn btn-quiet" @click=${openGasAnagraficaModal}>➕ ${text('js_gas_add_cisterna')}</button>
  </section>
`;

const numberText = (number: number) => (isUnknown(number) ? '?' : number);

const card = ([name, entry]: [string, StockEntry]) =>
  isTank(name, entry) ? tankCard(name, entry) : cylinderCard(name, entry);

function tankCard(name: string, tank: StockEntry) {
  const [level, capacity] = [levelOf(tank), capacityOf(tank)];
  const filled = percentFull(level, capacity);
  return html`
    <article class="card stack">
      <header class="toolbar">
        <h3 class="push">🏭 ${name} (${text('js_gas_fisso')})</h3>
        ${rowButton('🗑️', text('js_gas_cestina_tipo'), name, () => removeGasGiacenzaType(name))}
      </header>
      ${gauge(
        text('js_gas_liv_cisterna'),
        isUnknown(level) || isUnknown(capacity)
          ? `${numberText(level)} / ${numberText(capacity)} Kg`
          : `${level} / ${capacity} Kg (${filled}%)`,
        filled,
        filled <= 20 ? 'bad' : filled <= 50 ? 'warn' : 'ok',
      )}
      <div class="gas-actions">
        <button type="button" class="btn btn-quiet" @click=${() => rifornimentoBulk(name)}>📥 ${text('js_gas_rifornimento')}</button>
        <button type="button" class="btn btn-quiet" @click=${() => scaricaBulk(name)}>📉 ${text('js_gas_lettura_mano')}</button>
      </div>
    </article>
  `;
}

function cylinderCard(name: string, entry: StockEntry) {
  const full = entry.pieni ?? [];
  const empties = emptiesOf(entry);
  return html`
    <article class="card stack">
      <header class="toolbar">
        <h3 class="push">${name}</h3>
        ${rowButton('🗑️', text('js_gas_cestina_tipo'), name, () => removeGasGiacenzaType(name))}
      </header>
      <div class="gas-actions">
        <button type="button" class="btn btn-quiet" @click=${() => showGasCarichiHistory(name)}>📥 ${text('js_gas_storico_car')}</button>
        <button type="button" class="btn btn-quiet" @click=${() => showGasResiHistory(name)}>📜 ${text('js_gas_storico_resi')}</button>
      </div>
      <div class="gas-panels">
        ${panel('🟢', text('js_gas_pieni_in_mag'), full, (cylinder, at) => fullLine(name, cylinder, at))}
        <div class="stack">
          ${panel('🔴', text('js_gas_vuoti_rendere'), empties, emptyLine, isUnknown(entry.vuoti))}
          <button type="button" class="btn btn-quiet" ?disabled=${!empties.length} @click=${() => resoGasVuoti(name)}>
            🚚 ${text('js_gas_rendi_forn')}
          </button>
        </div>
      </div>
    </article>
  `;
}

/** A list with more cylinders than this is closed at first. */
const MAX_UNFOLDED = 4;

const panel = <T>(
  sign: string,
  caption: string,
  cylinders: T[],
  line: (one: T, at: number) => TemplateResult,
  hasUnknown = false,
) => html`
  <details class="fold gas-panel" ?open=${cylinders.length > 0 && cylinders.length <= MAX_UNFOLDED}>
    <summary>${sign} ${caption} <strong>${hasUnknown ? [cylinders.length || [], '?'].flat().join(' + ') : cylinders.length}</strong></summary>
    ${cylinders.length ? html`<ul>${cylinders.map(line)}</ul>` : nothing}
  </details>
`;

const fullLine = (gas: string, cylinder: Cylinder, position: number) => html`
  <li>
    <div class="line-text">
      ${cylinderText(cylinder)}
      <p class="muted small">
        📥 ${text('js_gas_ricevuta')} ${knownDate(cylinder.data_consegna)} • ${text('js_gas_giacenza_lbl')}
        ${heldText(cylinder)}
      </p>
    </div>
    ${rowButton('✕', text('js_gas_rimuovi_err'), cylinderText(cylinder), () => removeGasLotManually(gas, position))}
  </li>
`;

const emptyLine = ({ lotto, matricola, locale_origine }: EmptyCylinder) => html`
  <li>
    <div class="line-text">
      ${cylinderText({ lotto, matricola })}
      ${locale_origine ? html`<p class="muted small">${text('js_da_locale')} ${locale_origine}</p>` : nothing}
    </div>
  </li>
`;
