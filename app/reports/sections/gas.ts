/*
 * Builds one table of the gas that stores hold now and another of gas movements. The first reads
 * `stores`, not `records`: `gasLines` turns the stock and the connected cylinders of a store into
 * one `GasLine` per gas, already worded for print, so that the columns only add markup. The second
 * lists the records of the types `gas` and `gas_storno` and highlights those whose words say that
 * they were cancelled.
 */
import { html, nothing } from 'lit-html';
import { emptiesOf, isTank } from '../../gasoil/stock';
import type { ConnectedCylinder } from '../../gasoil/stock-record';
import { isUnknown } from '../../ground/stored';
import { saysAnyOf } from '../../headoffice/register/row-facts';
import type { ReportedRecord, ReportedStore } from '../report-data';
import { ofKind, type Section, storeColumn, timeColumn } from '../section';

/** A store's current stock of one gas. */
interface GasLine {
  store: string;
  role: string;
  gas: string;
  installation: string;
  /**
   * Text ready for print: "4 Pz" for cylinders, "300 Kg su 1000 Kg" for a tank, and "-" where no
   * figure applies.
   */
  full: string;
  empties: string;
  connected: string;
  detail: GasDetail[];
}

/** One line of the details: a cylinder, a filling of a tank, or the number of empty cylinders. */
interface GasDetail {
  says: string;
  lot?: string;
  more?: string;
  isBad?: boolean;
}

export const gasInventory = (): Section<GasLine> => ({
  choice: 'gas',
  title: '📊 INVENTARIO REALE ATTUALE STOCCAGGIO GAS E IMPIANTI (Live)',
  isOfNow: true,
  // A store with neither stock nor connected cylinders contributes no line, so it does not appear
  // in the table.
  rows: ({ stores }) => stores.flatMap(gasLines),
  columns: [
    {
      heading: 'Locale',
      width: 12,
      isOfGroup: true,
      cell: ({ store, role }) => html`${store}<br /><small>${role}</small>`,
    },
    { heading: 'Tipologia Gas / Formato', width: 18, look: 'strong', cell: ({ gas }) => gas },
    { heading: 'Stato Impianto', width: 12, cell: ({ installation }) => installation },
    {
      heading: 'Giacenza Mag. (Pieni/Kg)',
      width: 14,
      look: 'text-center',
      cell: ({ full }) => html`<b class="ok">${full}</b>`,
    },
    {
      heading: '🔌 IN USO (Allacciate)',
      width: 12,
      look: 'text-center',
      cell: ({ connected }) => html`<b class="info">${connected}</b>`,
    },
    {
      heading: 'Vuoti da Rendere',
      width: 12,
      look: 'text-center',
      cell: ({ empties }) => html`<b class="bad">${empties}</b>`,
    },
    {
      heading: 'Dettaglio Lotti / Matricole Stoccate',
      cell: ({ detail }) => (detail.length ? detail.map(detailLine) : 'Nessun lotto tracciato.'),
    },
  ],
});

/**
 * Only the line that counts the empty cylinders has no `lot`, and it alone drops the bold part.
 * The text in `more` brings its own leading space.
 */
const detailLine = ({ says, lot, more, isBad }: GasDetail) => html`
  <small class="line ${isBad ? 'print-danger' : ''}">• ${says}${lot === undefined ? nothing : html` <b>${lot}</b>`}${more}</small>
`;

/**
 * The default turns a missing weight into 0 before the test, so the question mark is left for
 * values that `isUnknown` recognises.
 */
const known = (kilograms = 0) => (isUnknown(kilograms) ? '?' : kilograms);

/**
 * Returns one line per gas, sorted by name. The names come from both the stock and the connected
 * cylinders, so a gas whose last cylinder is in use still gets a line: with "CO2" in stock and
 * "Azoto" only connected, the result is "Azoto", then "CO2". Entries without a gas name are
 * dropped.
 */
export function gasLines({ name, record, stock, connected }: ReportedStore): GasLine[] {
  // If another store supplies this one with gas, the cylinders are in that store's stock.
  const isServed = record.features?.gas_hub_mode === 'SLAVE';
  const inUse = Object.entries(connected);
  const gases = new Set([...Object.keys(stock), ...inUse.map(([, { tipo_gas }]) => tipo_gas)]);
  return [...gases]
    .filter(Boolean)
    .sort()
    .map((gas) => {
      // A gas that is only connected has no stock entry; the empty object lets the steps below
      // treat it like an entry without cylinders.
      const entry = stock[gas] ?? {};
      const isBulk = isTank(gas, entry);
      const full = entry.pieni ?? [];
      const empties = emptiesOf(entry).length;
      const here = inUse.filter(([, { tipo_gas }]) => tipo_gas === gas);
      const common = {
        store: name,
        role: isServed ? '🔗 SLAVE' : '👑 MASTER',
        gas,
        connected: here.length ? `${here.length} Pz` : '-',
      };
      // Comes before the test of `isServed`, so a store that another one supplies still shows the
      // level of its own tank.
      if (isBulk) {
        // Tested here because `known` would turn a missing level into 0, and a tank without a
        // reading would look empty.
        const isRead = entry.current_kg !== undefined;
        // The fillings of a tank are kept in the same list as full cylinders, but may carry a
        // weight that the type of that list does not declare.
        const fillings = full as ((typeof full)[number] & { quantita_kg?: number })[];
        return {
          ...common,
          installation: 'Cisterna / Bulk Fissa',
          full: isRead ? `${known(entry.current_kg)} Kg su ${known(entry.max_kg)} Kg` : '-',
          empties: '-',
          detail: [
            ...fillings.map(({ lotto, quantita_kg }) => ({
              says: 'Lot. Rif:',
              lot: lotto ?? '',
              more: ` (${quantita_kg ?? 0} Kg)`,
            })),
            ...here.map(inUseDetail),
          ],
        };
      }
      const installation = 'Bombole Mobili a Rendere';
      if (isServed)
        return { ...common, installation, full: '-', empties: '-', detail: here.map(inUseDetail) };
      // With three full cylinders, two empties and one connected, the line reads "3 Pz", "2 Pz"
      // and "1 Pz", and has five details: three for the full ones, one for the empties together
      // and one for the cylinder in use.
      return {
        ...common,
        installation,
        full: `${full.length} Pz`,
        empties: isUnknown(entry.vuoti) ? '? Pz' : `${empties} Pz`,
        detail: [
          ...full.map(({ lotto, scadenza, matricola }) => ({
            says: 'PIENO Lot:',
            lot: lotto ?? '',
            more: (scadenza ? ` [S: ${scadenza}]` : '') + (matricola ? ` [M: ${matricola}]` : ''),
          })),
          ...(empties ? [{ says: `${empties} VUOTI IN MAGAZZINO`, isBad: true }] : []),
          ...here.map(inUseDetail),
        ],
      };
    });
}

/**
 * Takes an entry of `connected`, whose key is the point where the cylinder is attached.
 */
const inUseDetail = ([point, { lotto, matricola }]: [string, ConnectedCylinder]): GasDetail => ({
  says: `IN USO [${point}]: Lot.`,
  lot: lotto ?? '',
  more: matricola ? ` (Mat: ${matricola})` : '',
});

export const gasMovements = (): Section<ReportedRecord> => ({
  choice: 'gas',
  title: '🔄 REGISTRO CRONOLOGICO MOVIMENTI E SOSTITUZIONI GAS',
  rows: ofKind('gas', 'gas_storno'),
  columns: [
    timeColumn('Data / Ora', 12),
    storeColumn('Locale', 12),
    {
      heading: 'Impianto / Destinazione',
      width: 18,
      look: 'strong',
      cell: ({ macchinario }) => macchinario || '-',
    },
    { heading: 'Azione Rilevata / Tracciabilità Lotti', cell: ({ azione }) => azione || '-' },
    {
      heading: 'Esito Statutario',
      width: 12,
      look: 'text-center',
      cell: (record) => html`
        <b class=${wasCancelled(record) ? 'print-danger' : ''}>${wasCancelled(record) ? 'ANNULLATO' : 'CONFORME'}</b>
        <br /><small>👤 ${record.operatore}</small>
      `,
    },
  ],
});

/**
 * The words of the record decide, in either language, and not its type. Everything else is printed
 * as "CONFORME".
 */
const wasCancelled = (record: ReportedRecord) => saysAnyOf(record, 'ANNULLED', 'ANNULLATO');
