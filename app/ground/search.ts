/** Whether a text contains the search term. "all’uovo", as phones type it, equals "all'uovo". */
export const holds = (text: string | null | undefined, sought: string) =>
  plain(text ?? '').includes(plain(sought));

const plain = (words: string) => words.toLowerCase().replace(/[‘’ʼ`]/g, "'");
