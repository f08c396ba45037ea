import { asLine } from '../ground/stored';

interface Recipe {
  componenti_ricetta?: { nome?: unknown }[];
  ingredienti?: string;
}

/**
 * What a dish is made of, by the names under which staff and guests leave something out: its components, else its list of
 * ingredients without what stands in brackets. Pieces of that list that are shorter than `shortest` are no ingredients.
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

/** How a part of a note begins that leaves something out. */
export const REMOVED = /^senza/i;

/** The parts of a line's note: what is left out, and what else was said. */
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
