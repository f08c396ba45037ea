import { lot, serial } from '../../gasoil/cylinder-texts';
import { type Drum, type Drums, inTenths, levelText } from '../../gasoil/oil';
import { emptiesOf, inOrder, isTank, type Stock, type StockEntry } from '../../gasoil/stock';
import type { ConnectedCylinder } from '../../gasoil/stock-record';
import { isUnknown } from '../../ground/stored';
import { spoken, text } from '../../shell/dictionary';

/** The gas and used oil of one store. */
export interface StoreStock {
  store: string;
  /** Whether the store is set up to get its cylinders from another one. */
  isServed: boolean;
  stock: Stock;
  connected: Record<string, ConnectedCylinder>;
  drums: Drums;
}

/** A line in the details of a figure. The figure is the sum of `amount` over all lines. */
export interface StockLine {
  store: string;
  /** Only for gas in stock: says whether the store keeps its cylinders itself, or another store does. */
  role?: string;
  name: string;
  amount: number;
  says: string;
  more?: string;
  tone?: 'ok' | 'warn' | 'bad';
}

const gases =
  (amountOf: (entry: StockEntry, isTank: boolean) => number, unit: () => string) =>
  ({ store, isServed, stock }: StoreStock): StockLine[] =>
    inOrder(stock)
      .map(([name, entry]) => ({ name, amount: amountOf(entry, isTank(name, entry)) }))
      .filter(({ amount }) => amount > 0)
      .map(({ name, amount }) => ({
        store,
        role: isServed ? '🔗 SLAVE' : '👑 MASTER',
        name,
        amount,
        says: `${amount} ${unit()}`,
      }));

const pieces = () => text('js_gas_pz');

export const tankLines = gases(
  ({ current_kg = 0 }, isTank) => (isTank ? current_kg : 0),
  () => 'Kg',
);
export const fullLines = gases(({ pieni = [] }, isTank) => (isTank ? 0 : pieni.length), pieces);
export const emptyLines = gases((entry, isTank) => (isTank ? 0 : emptiesOf(entry).length), pieces);

export const connectedLines = ({ store, connected }: StoreStock): StockLine[] =>
  inOrder(connected).map(([name, { tipo_gas, lotto, matricola }]) => ({
    store,
    name: `🔌 ${name}`,
    amount: 1,
    says: String(tipo_gas ?? ''),
    more: `${lot()}: ${lotto ?? ''}${matricola ? ` ${serial()}: ${matricola}` : ''}`,
  }));

/** How full a drum is, in percent. An unknown size counts as one litre, so that even a litre of oil raises an alarm. */
const fillOf = ({ litri_attuali, max_litri }: Drum) => (litri_attuali / (max_litri || 1)) * 100;

const drumLine = (store: string, name: string, drum: Drum, tone: StockLine['tone']): StockLine => ({
  store,
  name: `🛢️ ${name}`,
  amount: drum.litri_attuali,
  says: `${levelText(drum)} ${spoken('Lt', 'L')}`,
  more: `${spoken('su', 'of')} ${drum.max_litri || 1} ${spoken('Lt', 'L')} (${isUnknown(drum.litri_attuali) ? '?' : Math.round(fillOf(drum))}%)`,
  tone,
});

export const drumLines = ({ store, drums }: StoreStock): StockLine[] =>
  inOrder(drums).map(([name, drum]) => {
    const fill = fillOf(drum);
    return drumLine(store, name, drum, fill >= 90 ? 'bad' : fill <= 75 ? 'ok' : 'warn');
  });

/** In percent. From this level on, a drum must be emptied soon. */
const NEARLY_FULL = 80;

export const fullDrumLines = ({ store, drums }: StoreStock): StockLine[] =>
  inOrder(drums)
    .filter(([, drum]) => fillOf(drum) >= NEARLY_FULL)
    .map(([name, drum]) => ({
      ...drumLine(store, name, drum, fillOf(drum) >= 95 ? 'bad' : 'warn'),
      amount: 1,
    }));

export const totalOf = (lines: StockLine[]) => inTenths(lines.reduce((sum, { amount }) => sum + amount, 0));
