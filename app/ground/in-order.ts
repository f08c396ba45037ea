/** Puts texts in order as the database does: letter by letter, in no language. */
export const inOrder = (one: string, other: string) => (one < other ? -1 : Number(one > other));
