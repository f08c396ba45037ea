import type { jsPDF } from 'jspdf';
import type { UserOptions } from 'jspdf-autotable';
import { readManyOnServer } from '../ground/bulk';
import { text } from '../shell/dictionary';
import { getPrintText } from '../shell/print-texts';
import {
  byName,
  type Chemical,
  catalogueOf,
  chemicalsInUse,
  type ListedChemical,
  readSupply,
} from './chemical-record';
import { placeInRows, ROW } from './pictogram-rows';
import { GHS_ICONS, getBase64ImageFromUrl } from './pictograms';

/** A product as it is printed, and how much of it the store keeps. */
interface Row {
  product: Chemical;
  stock: string;
}

const HAZARDS = 5;
const TYPE = 8;
/** In millimetres: the last column, and a pictogram in it. */
const WIDTH = 35;
const SIDE = 7;

/** The chemicals of a store as a table, with their pictograms. */
export async function chemicalRegister(store: string): Promise<UserOptions> {
  const rows = await readRows(store);
  if (!rows.length) throw new Error(text('js_nessun_prodotto_chimico'));
  const pictures = await loadPictures(new Set(rows.flatMap(({ product }) => product.pittogrammi)));
  const hazards: Hazard[][] = [];
  return {
    head: [
      [
        getPrintText('js_prodotto_tab'),
        getPrintText('js_formato_tab'),
        getPrintText('js_cod_ufi_tab'),
        getPrintText('js_ubicazione_tab'),
        getPrintText('js_scorta_tab'),
        getPrintText('js_pericoli_tab'),
      ],
    ],
    body: rows.map(({ product, stock }) => [
      product.nome,
      product.formato_pezzo || '-',
      product.cod_ufi || '-',
      product.ubicazione || '-',
      stock,
      '',
    ]),
    headStyles: { fillColor: [99, 102, 241] },
    styles: { fontSize: TYPE, cellPadding: 3 },
    columnStyles: { [HAZARDS]: { cellWidth: WIDTH } },
    // Else the pictograms would be drawn on both pages.
    rowPageBreak: 'avoid',
    didParseCell({ doc, section, column, row, cell }) {
      if (section !== 'body' || column.index !== HAZARDS) return;
      const shown = placeHazards(doc, rows[row.index]!.product.pittogrammi, pictures);
      hazards[row.index] = shown;
      cell.styles.minCellHeight = Math.max(0, ...shown.map(({ y }) => y + ROW + 1));
    },
    didDrawCell({ doc, section, column, row, cell }) {
      // What is longer than a page goes on in a row without a number.
      if (section === 'body' && column.index === HAZARDS) drawHazards(doc, cell, hazards[row.index] ?? []);
    },
  };
}

async function readRows(store: string): Promise<Row[]> {
  const { mode, served_by } = await readSupply(store);
  if (mode === 'MASTER')
    return (await readCatalogue(store)).map((product) => ({
      product,
      stock: product.scorta_max ? `${product.scorta_max} pz` : '-',
    }));
  if (!served_by) throw new Error(text('js_no_magazzino_master'));
  const [catalogue, chosen] = await Promise.all([
    readCatalogue(served_by),
    readManyOnServer({ from: chemicalsInUse(store) }),
  ]);
  const stocks = new Map(chosen.map(({ id, data }) => [id, data.scorta_locale]));
  return catalogue
    .filter(({ id }) => stocks.has(id))
    .map((product) => ({ product, stock: `${stocks.get(product.id) || text('js_nd')} pz` }));
}

const readCatalogue = async (store: string): Promise<ListedChemical[]> =>
  (await readManyOnServer({ from: catalogueOf(store) }))
    .map(({ id, data }) => ({ ...data, id }))
    .sort(byName);

type Pictures = Map<string, string>;

/** Loads each pictogram once. One that does not come is printed as its name. */
async function loadPictures(wanted: Set<string>): Promise<Pictures> {
  const pictures: Pictures = new Map();
  for (const id of wanted) {
    if (!Object.hasOwn(GHS_ICONS, id)) continue;
    await getBase64ImageFromUrl(GHS_ICONS[id]!).then(
      (picture) => pictures.set(id, picture),
      (error) => console.warn(error),
    );
  }
  return pictures;
}

/** A pictogram in its cell, or its name where there is no picture of it. */
interface Hazard {
  name: string;
  picture?: string;
  x: number;
  y: number;
}

function placeHazards(doc: jsPDF, ids: string[], pictures: Pictures): Hazard[] {
  const room = WIDTH - 4;
  doc.setFontSize(TYPE);
  const shown = ids.flatMap((id) => {
    const picture = pictures.get(id);
    const names: string[] = picture ? [id] : doc.splitTextToSize(id, room);
    return names.map((name) => ({ name, picture, width: picture ? SIDE : doc.getTextWidth(name) }));
  });
  const places = placeInRows(
    shown.map(({ width }) => width),
    room,
  );
  return shown.map(({ name, picture }, index) => ({ name, picture, ...places[index]! }));
}

function drawHazards(doc: jsPDF, cell: { x: number; y: number }, hazards: Hazard[]) {
  for (const { name, picture, ...place } of hazards) {
    const [x, y] = [cell.x + 2 + place.x, cell.y + 1 + place.y];
    if (!picture) doc.text(name, x, y + 4);
    else
      try {
        doc.addImage(picture, 'PNG', x, y, SIDE, SIDE, name, 'FAST');
      } catch (error) {
        console.warn(error);
      }
  }
}
