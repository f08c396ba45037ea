import type { CellHookData, UserOptions } from 'jspdf-autotable';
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
import { GHS_ICONS, getBase64ImageFromUrl } from './pictograms';

/** A product as it is printed, and how much of it the store keeps. */
interface Row {
  product: Chemical;
  stock: string;
}

const HAZARDS = 5;

/** The chemicals of a store as a table, with their pictograms. */
export async function chemicalRegister(store: string): Promise<UserOptions> {
  const rows = await readRows(store);
  if (!rows.length) throw new Error(text('js_nessun_prodotto_chimico'));
  const pictures = await loadPictures(new Set(rows.flatMap(({ product }) => product.pittogrammi)));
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
    styles: { fontSize: 8, cellPadding: 3 },
    columnStyles: { [HAZARDS]: { cellWidth: 35 } },
    // Else the pictograms would be drawn on both pages.
    rowPageBreak: 'avoid',
    didDrawCell(cell) {
      if (cell.section === 'body' && cell.column.index === HAZARDS)
        drawPictograms(cell, rows[cell.row.index]!.product.pittogrammi, pictures);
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

/** Draws them side by side, in millimetres. */
function drawPictograms({ doc, cell }: CellHookData, ids: string[], pictures: Pictures) {
  let x = cell.x + 2;
  const y = cell.y + 1;
  for (const id of ids) {
    const picture = pictures.get(id);
    if (picture) {
      try {
        doc.addImage(picture, 'PNG', x, y, 7, 7, id, 'FAST');
        x += 9;
      } catch (error) {
        console.warn(error);
      }
    } else {
      doc.text(id, x, y + 4);
      x += doc.getTextWidth(id) + 2;
    }
  }
}
