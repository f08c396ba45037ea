import { html } from 'lit-html';
import { readLaundries } from '../../hotel/laundry/catalogue-record';
import { type LinenRecord, readAllMovements } from '../../hotel/laundry/linen-record';
import {
  type ItemCounts,
  isSamePlace,
  linenStock,
  movementOf,
  type PlaceStock,
} from '../../hotel/laundry/linen-stock';
import { startOfDay } from '../../shell/dates';
import type { ReportedRecord } from '../report-data';
import { ofKind, type Section, storeColumn, timeColumn } from '../section';

export const linen = (): Section<ReportedRecord> => ({
  choice: 'lavanderia',
  title: 'GESTIONE LAVANDERIA E BIANCHERIA',
  rows: ofKind('lavanderia'),
  above: linenNow,
  columns: [
    timeColumn('Data / Ora', 10),
    storeColumn('Locale Origine', 15),
    {
      heading: 'Direzione Movimento',
      width: 20,
      cell: ({ mittente, destinatario }) =>
        html`Da: <b>${mittente || 'N/D'}</b><br />A: <b>${destinatario || 'N/D'}</b>`,
    },
    {
      heading: 'Esito',
      width: 14,
      isAlarm: ({ esito }) => esito === 'SCARTO/DANNI',
      look: 'strong',
      cell: ({ esito }) => esito,
    },
    {
      heading: 'Dettaglio Capi',
      cell: ({ dettaglio_capi = [] }) =>
        dettaglio_capi.map(
          ({ nome, quantita }) => html`<span class="line">• ${nome}: <b>${quantita}</b></span>`,
        ),
    },
    { heading: 'Tot Pz.', width: 7, look: 'text-center strong', cell: ({ valore }) => valore ?? 0 },
    { heading: 'Operatore', width: 10, cell: ({ operatore }) => operatore },
  ],
});

/** Linen of one kind, such as all clean linen in use: the total, and the number of each item. */
interface Pile {
  pieces: number;
  items: ItemCounts;
}

interface Laundries {
  main_hub: string;
  destinations: string[];
}

/**
 * Computes where the company's linen is, from all movements ever made. Only laundries in the company's settings count
 * as outside laundries.
 */
export function linenPiles(records: LinenRecord[], { main_hub, destinations }: Laundries) {
  const isHub = (name: string) => main_hub !== '' && isSamePlace(name, main_hub);
  const isOutside = (name: string) => destinations.some((one) => isSamePlace(name, one));
  const stocks = linenStock(
    records.map(movementOf),
    { isHub, isOutside },
    { today: startOfDay(), unknown: 'Sconosciuto' },
  );
  const places = [...stocks].map(([name, stock]) => ({ name, ...stock }));
  const hub = places.filter(({ name }) => name === main_hub);
  const outside = places.filter(({ name }) => !isHub(name) && isOutside(name));
  const stores = places.filter(({ name }) => !isHub(name) && !isOutside(name));
  return {
    cleanInHub: pileOf(hub, 'pulito', 'dettaglioPulito'),
    inUse: pileOf(stores, 'pulito', 'dettaglioPulito'),
    dirtyInHub: pileOf(hub, 'sporco', 'dettaglioSporco'),
    outside: pileOf(outside, 'sporco', 'dettaglioSporco'),
    discarded: pileOf(places, 'scarti', 'dettaglioScarti'),
  };
}

function pileOf(
  places: PlaceStock[],
  pile: 'pulito' | 'sporco' | 'scarti',
  detail: 'dettaglioPulito' | 'dettaglioSporco' | 'dettaglioScarti',
): Pile {
  const items: ItemCounts = new Map();
  for (const place of places)
    for (const [name, count] of place[detail]) items.set(name, (items.get(name) ?? 0) + count);
  return { pieces: places.reduce((sum, place) => sum + place[pile], 0), items };
}

async function linenNow() {
  const [records, laundries] = await Promise.all([
    readAllMovements(),
    readLaundries().catch(() => ({ main_hub: '', destinations: [] })),
  ]);
  const { cleanInHub, inUse, dirtyInHub, outside, discarded } = linenPiles(records, laundries);
  const held: [label: string, pile: Pile][] = [
    ['Pulito in Hub', cleanInHub],
    ['In Uso Nelle Rooms', inUse],
    ['Sporco in Lavanderia', dirtyInHub],
    ['In Custodia Esterna', outside],
  ];
  return html`
    <ul class="linen-figures">
      ${[...held, ['Scarti / Danni', discarded] as const].map(
        ([label, { pieces }]) => html`<li>${label.toUpperCase()}<b>${pieces} pz</b></li>`,
      )}
    </ul>
    <table class="report-table linen-now">
      <caption>📋 DETTAGLIO INVENTARIO ARTICOLI (LIVE):</caption>
      <thead>
        <tr>${held.map(([label]) => html`<th>${label.toUpperCase()}</th>`)}</tr>
      </thead>
      <tbody>
        <tr>${held.map(([, { items }]) => html`<td>${itemList(items)}</td>`)}</tr>
        <tr>
          <td colspan="4"><b>⚠️ DETTAGLIO SCARTI / DANNI TOTALI ACCUMULATI:</b> ${discards(discarded.items)}</td>
        </tr>
      </tbody>
    </table>
  `;
}

const present = (items: ItemCounts) =>
  [...items].filter(([, count]) => count > 0).sort(([one], [other]) => (one < other ? -1 : 1));

const itemList = (items: ItemCounts) =>
  present(items).length
    ? present(items).map(([name, count]) => html`<span class="linen-item">${name}<b>${count} pz</b></span>`)
    : html`<i class="quiet">Nessun capo</i>`;

const discards = (items: ItemCounts) =>
  items.size
    ? present(items)
        .map(([name, count]) => `${name} (x${count})`)
        .join(' | ')
    : 'Nessun danno dichiarato.';
