/** In millimetres: from one row of pictograms to the next, and between two that stand side by side. */
export const ROW = 8;
const GAP = 2;

/** Where things of these widths stand, side by side for as long as there is room, and then in the next row. */
export function placeInRows(widths: number[], room: number) {
  let x = 0;
  let y = 0;
  return widths.map((width) => {
    if (x && x + width > room) {
      x = 0;
      y += ROW;
    }
    const place = { x, y };
    x += width + GAP;
    return place;
  });
}
