/** Whether a text contains the search term. Straight and curly apostrophes count as equal. */
export const holds = (text: string | null | undefined, sought: string) =>
  plain(text ?? '').includes(plain(sought));

const plain = (words: string) => words.toLowerCase().replace(/[‘’ʼ`]/g, "'");
