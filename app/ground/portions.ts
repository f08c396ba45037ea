/** So many documents can be named in one question. */
export const MOST_NAMES = 30;

/** Divides a list into portions of so many entries at most. */
export const divided = <T>(things: readonly T[], most: number): T[][] =>
  Array.from({ length: Math.ceil(things.length / most) }, (_, portion) =>
    things.slice(portion * most, (portion + 1) * most),
  );
