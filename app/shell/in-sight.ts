/** While a screen is opened: whether a list was cut, so that it comes in two steps. */
let opening: { isCut: boolean } | undefined;

/** Draws first what is in sight, so that a slow tablet follows the tap at once, and a moment later what `inSight` has left out. */
export function drawInSightFirst(draw: () => void) {
  const mine = { isCut: false };
  opening = mine;
  try {
    draw();
  } finally {
    opening = undefined;
  }
  if (mine.isCut) requestAnimationFrame(() => setTimeout(draw));
}

/** The entries of a long list that fill the largest screen, while the screen is opened; else all of them. */
export function inSight<T>(list: T[], screenful: number): T[] {
  if (!opening || list.length <= screenful) return list;
  opening.isCut = true;
  return list.slice(0, screenful);
}
