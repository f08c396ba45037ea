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
import { placeInRows, ROW_HEIGHT } from './pictogram-rows';
import { GHS_ICONS, getBase64ImageFromUrl } from './pictograms';

/** A row of the printed table: a product, and how many pieces of it the store keeps at most. */
interface Row {
  product: Chemical;
  stock: string;
}

const HAZARDS_COLUMN = 5;
const FONT_SIZE = 8;
/** Width of the column with the pictograms, in mm. */
const HAZARDS_WIDTH = 35;
const PICTOGRAM_SIZE = 7;

/** Returns a store's chemicals as a table for a PDF, with their pictograms. */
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
    styles: { fontSize: FONT_SIZE, cellPadding: 3 },
    columnStyles: { [HAZARDS_COLUMN]: { cellWidth: HAZARDS_WIDTH } },
    // Keep each row on one page if it fits there: otherwise, its pictograms could run over the bottom edge.
    rowPageBreak: 'avoid',
    didParseCell({ doc, section, column, row, cell }) {
      if (section !== 'body' || column.index !== HAZARDS_COLUMN) return;
      const shown = placeHazards(doc, rows[row.index]!.product.pittogrammi, pictures);
      hazards[row.index] = shown;
      cell.styles.minCellHeight = Math.max(0, ...shown.map(({ y }) => y + ROW_HEIGHT + 1));
    },
    didDrawCell({ doc, section, column, row, cell }) {
      // A long row may continue on the next page. There it has the index -1, and no pictograms.
      if (section === 'body' && column.index === HAZARDS_COLUMN)
        drawHazards(doc, cell, hazards[row.index] ?? []);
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

/** Loads the pictures of these pictograms. If one fails to load, its name is printed instead. */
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

/** A pictogram with its position in the cell. Without a picture, its name is printed. */
interface Hazard {
  name: string;
  picture?: string;
  x: number;
  y: number;
}

function placeHazards(doc: jsPDF, ids: string[], pictures: Pictures): Hazard[] {
  const room = HAZARDS_WIDTH - 4;
  doc.setFontSize(FONT_SIZE);
  const shown = ids.flatMap((id) => {
    const picture = pictures.get(id);
    const names: string[] = picture ? [id] : doc.splitTextToSize(id, room);
    return names.map((name) => ({ name, picture, width: picture ? PICTOGRAM_SIZE : doc.getTextWidth(name) }));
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
        doc.addImage(picture, 'PNG', x, y, PICTOGRAM_SIZE, PICTOGRAM_SIZE, name, 'FAST');
      } catch (error) {
        console.warn(error);
      }
  }
}
