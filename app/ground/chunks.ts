/** Firestore's limit for the values of an `in` condition. */
export const MAX_IDS_PER_QUERY = 30;

/** Splits a list into parts with at most `most` entries. */
export const divided = <T>(things: readonly T[], most: number): T[][] =>
  Array.from({ length: Math.ceil(things.length / most) }, (_, portion) =>
    things.slice(portion * most, (portion + 1) * most),
  );
