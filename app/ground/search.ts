/** Whether a text holds what somebody looks for. A phone types "all’uovo" where a computer types "all'uovo". */
export const holds = (text: string | null | undefined, sought: string) =>
  plain(text ?? '').includes(plain(sought));

const plain = (words: string) => words.toLowerCase().replace(/[‘’ʼ`]/g, "'");
