import { Refusal } from './refusal';

/** Documents and queries can have 20 levels, and each level takes three nested brackets in JSON. */
const MAX_DEPTH = 100;
/**
 * Limit of commas and opening brackets from callers without a role: enough for a large menu, which a guest's page sends
 * back whole.
 */
const MAX_STRANGER_PARTS = 50_000;

const [QUOTE, BACKSLASH, COMMA] = ['"', '\\', ','].map((character) => character.charCodeAt(0));
const [OPENING, CLOSING] = ['[{', ']}'].map((signs) => [signs.charCodeAt(0), signs.charCodeAt(1)]);

/**
 * Parses JSON from a client. A megabyte of brackets or tiny values would delay all other requests, so they are counted
 * first, which is faster than parsing.
 */
export function parseJson(text: string, isStranger: boolean): unknown {
  let depth = 0;
  let parts = 0;
  for (let at = 0; at < text.length; at++) {
    const character = text.charCodeAt(at);
    if (character === QUOTE) {
      for (at++; at < text.length && text.charCodeAt(at) !== QUOTE; at++)
        if (text.charCodeAt(at) === BACKSLASH) at++;
    } else if (character === COMMA) parts++;
    else if (CLOSING!.includes(character)) depth--;
    else if (OPENING!.includes(character)) {
      parts++;
      depth++;
      if (depth > MAX_DEPTH) throw new Refusal('INVALID_ARGUMENT', 'The request is nested too deeply.');
    }
  }
  if (isStranger && parts > MAX_STRANGER_PARTS)
    throw new Refusal('INVALID_ARGUMENT', 'The request has too many parts.');
  return JSON.parse(text);
}
