import { html, nothing } from 'lit-html';
import { readAllDrums } from '../../gasoil/oil-record';
import { readAllGas } from '../../gasoil/stock-record';
import { element, write } from '../../ground/page';
import { isUnknown } from '../../ground/stored';
import { showCustomAlert } from '../../shell/dialogs';
import { label, spoken, type TextKey, text } from '../../shell/dictionary';
import type { Company } from './company';
import { figure } from './figure';
import {
  connectedLines,
  drumLines,
  emptyLines,
  fullDrumLines,
  fullLines,
  type StockLine,
  type StoreStock,
  tankLines,
  totalOf,
} from './stocks';

interface StockFigure {
  value: string;
  box: string;
  caption: TextKey;
  icon: string;
  linesOf: (stock: StoreStock) => StockLine[];
  says: (total: number) => string;
  title: () => string;
  none: () => string;
}

const pieces = (total: number) => `${total} ${text('js_gas_pz')}`;

const GAS: StockFigure[] = [
  {
    value: 'park-gas-bulk',
    box: 'gas-kpi-bulk-box',
    caption: 'cr_gas_bulk',
    icon: '🛢️',
    linesOf: tankLines,
    says: (total) => `${total.toFixed(1)} Kg`,
    title: () => spoken('Dettaglio Cisterne (Bulk)', 'Bulk Tanks'),
    none: () => spoken('Nessuna cisterna attiva.', 'No tank in use.'),
  },
  {
    value: 'park-gas-pieni',
    box: 'gas-kpi-pieni-box',
    caption: 'cr_gas_piene',
    icon: '🟢',
    linesOf: fullLines,
    says: pieces,
    title: () => spoken('Giacenza Bombole Piene', 'Full Cylinders'),
    none: () => spoken('Nessuna bombola piena in magazzino.', 'No full cylinder in stock.'),
  },
  {
    value: 'park-gas-inuso',
    box: 'gas-kpi-inuso-box',
    caption: 'cr_gas_in_uso',
    icon: '🔌',
    linesOf: connectedLines,
    says: pieces,
    title: () => spoken('Bombole Attualmente in Uso', 'Cylinders in Use'),
    none: () => spoken('Nessuna bombola attualmente in linea.', 'No cylinder is connected.'),
  },
  {
    value: 'park-gas-vuoti',
    box: 'gas-kpi-vuoti-box',
    caption: 'cr_gas_vuoti',
    icon: '🔴',
    linesOf: emptyLines,
    says: pieces,
    title: () => spoken('Vuoti da Rendere al Fornitore', 'Empties to Return'),
    none: () => spoken('Nessun vuoto da rendere al momento.', 'No empties to return.'),
  },
];

const OIL: StockFigure[] = [
  {
    value: 'park-olio-totale',
    box: 'olio-kpi-totale-box',
    caption: 'cr_olio_giacenza',
    icon: '🛢️',
    linesOf: drumLines,
    says: (total) => `${isUnknown(total) ? '?' : total} ${spoken('Lt', 'L')}`,
    title: () => spoken('Dettaglio Giacenza Totale', 'Used Oil in Stock'),
    none: () =>
      spoken(
        'Nessun fusto contiene olio al momento. La giacenza è a zero.',
        'No drum holds any oil at the moment.',
      ),
  },
  {
    value: 'park-olio-allarmi',
    box: 'olio-kpi-allarmi-box',
    caption: 'cr_olio_allarmi',
    icon: '🚨',
    linesOf: fullDrumLines,
    says: (total) => `${total} ${spoken('Allarmi', 'Alarms')}`,
    title: () => spoken('Allarmi Riempimento Fusti', 'Drums Nearly Full'),
    none: () =>
      spoken(
        'Nessun fusto in esaurimento spazio. Tutte le cisterne sono nella norma.',
        'No drum is running out of space.',
      ),
  },
];

/** The gas and used oil of all stores at the last refresh. */
let stocks: StoreStock[] = [];

const card = (icon: string, heading: TextKey, figures: StockFigure[]) => html`
  <section class="card stack">
    <h2>${icon} ${label(heading)}</h2>
    <div class="park-figures">
      ${figures.map((one) => figure({ ...one, open: () => openLines(one) }, one.says(0)))}
    </div>
  </section>
`;

/** The cards with the gas and used oil of all stores. */
export const stockFigures = html`${card('💨', 'cr_gas_titolo', GAS)} ${card('🛢️', 'cr_olio_titolo', OIL)}`;

export async function readStocks(stores: Company['stores']): Promise<StoreStock[]> {
  const names = stores.map(({ id }) => id);
  const [gas, drums] = await Promise.all([readAllGas(names), readAllDrums(names)]);
  return stores.map(({ id, features }, place) => ({
    store: id,
    isServed: (features?.gas_hub_mode || 'MASTER') !== 'MASTER',
    ...gas[place]!,
    drums: drums[place]!,
  }));
}

export function showStocks(found: StoreStock[]) {
  stocks = found;
  for (const { value, linesOf, says } of [...GAS, ...OIL])
    write(value, says(totalOf(stocks.flatMap(linesOf))));
  element('park-olio-allarmi')!.className = stocks.flatMap(fullDrumLines).length ? 'bad' : 'ok';
}

function openLines({ linesOf, title, icon, none }: StockFigure) {
  const lines = stocks.flatMap(linesOf);
  const content = totalOf(lines) !== 0 ? html`<ul class="park-list">${lines.map(row)}</ul>` : html`${none()}`;
  showCustomAlert(content, title(), icon, text('js_ok_btn'));
}

const row = ({ store, role, name, says, more, tone }: StockLine) => html`
  <li>
    <p><small>📍 ${store} ${role ?? nothing}</small><br /><b>${name}</b></p>
    <p><b class=${tone ?? nothing}>${says}</b>${more ? html`<br /><small>${more}</small>` : nothing}</p>
  </li>
`;
