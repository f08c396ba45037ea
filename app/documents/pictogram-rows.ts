/** Height of a row of pictograms, in mm. */
export const ROW_HEIGHT = 8;
const GAP = 2;

/** Returns positions for items of these widths, from left to right. When a row is full, the next one begins. */
export function placeInRows(widths: number[], room: number) {
  let x = 0;
  let y = 0;
  return widths.map((width) => {
    if (x && x + width > room) {
      x = 0;
      y += ROW_HEIGHT;
    }
    const place = { x, y };
    x += width + GAP;
    return place;
  });
}
