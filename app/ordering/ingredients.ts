import { asLine } from '../ground/stored';

interface Recipe {
  componenti_ricetta?: { nome?: unknown }[];
  ingredienti?: string;
}

/**
 * The ingredients of a dish: its components, or else its list of ingredients without the texts in brackets. Entries of
 * that list with fewer than `shortest` letters are ignored.
 */
export function ingredientsOf({ componenti_ricetta, ingredienti }: Recipe, shortest = 3): string[] {
  const names = componenti_ricetta?.length
    ? componenti_ricetta.flatMap(({ nome }) => asLine(nome) || [])
    : (ingredienti ?? '')
        .replace(/\([^)]*\)/g, '')
        .split(',')
        .map((piece) => piece.trim())
        .filter((piece) => piece.length >= shortest)
        .map((piece) => piece[0]!.toUpperCase() + piece.slice(1));
  return [...new Set(names)];
}

/** Notes that remove an ingredient begin like this. */
export const REMOVED = /^senza/i;

/** Splits a line's note into removed ingredients and other remarks. */
export function partsOfNote(note = '') {
  const parts = note
    .split(' | ')
    .map((part) => part.trim())
    .filter(Boolean);
  return {
    removed: parts.filter((part) => REMOVED.test(part)),
    remarks: parts.filter((part) => !REMOVED.test(part)),
  };
}
