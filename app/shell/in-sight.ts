/** Set while `drawVisibleFirst` draws the visible part. `isCut` is `true` if entries of a list were left out. */
let firstDrawing: { isCut: boolean } | undefined;

/** Draws the visible part of a long list first, so that a slow tablet reacts at once, and the rest a moment later. */
export function drawVisibleFirst(draw: () => void) {
  const mine = { isCut: false };
  firstDrawing = mine;
  try {
    draw();
  } finally {
    firstDrawing = undefined;
  }
  if (mine.isCut) requestAnimationFrame(() => setTimeout(draw));
}

/** Returns the whole list, or only its first `screenful` entries while `drawVisibleFirst` draws the visible part. */
export function visiblePart<T>(list: T[], screenful: number): T[] {
  if (!firstDrawing || list.length <= screenful) return list;
  firstDrawing.isCut = true;
  return list.slice(0, screenful);
}
