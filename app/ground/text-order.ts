/** The order in which the database sorts texts: by character code, not by the rules of a language. */
export const inOrder = (one: string, other: string) => (one < other ? -1 : Number(one > other));
