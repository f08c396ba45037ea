import { Refusal } from './refusal';

/** Documents and queries can be nested 20 deep, and each level takes up to four on the wire. */
const DEEPEST = 100;
/** Enough for the largest menu, which guests write back whole. */
const MOST_PARTS_OF_STRANGERS = 50_000;

const [QUOTE, BACKSLASH, COMMA] = ['"', '\\', ','].map((sign) => sign.charCodeAt(0));
const [OPENING, CLOSING] = ['[{', ']}'].map((signs) => [signs.charCodeAt(0), signs.charCodeAt(1)]);

/**
 * Reads what a client has sent. A megabyte of nothing but brackets, or of the smallest parts, would keep everybody else
 * waiting for a second: so it is looked through first, which takes a hundredth of that.
 */
export function parseJson(text: string, isStranger: boolean): unknown {
  let depth = 0;
  let parts = 0;
  for (let at = 0; at < text.length; at++) {
    const sign = text.charCodeAt(at);
    if (sign === QUOTE) {
      for (at++; at < text.length && text.charCodeAt(at) !== QUOTE; at++)
        if (text.charCodeAt(at) === BACKSLASH) at++;
    } else if (sign === COMMA) parts++;
    else if (CLOSING!.includes(sign)) depth--;
    else if (OPENING!.includes(sign)) {
      parts++;
      depth++;
      if (depth > DEEPEST) throw new Refusal('INVALID_ARGUMENT', 'The request is nested too deeply.');
    }
  }
  if (isStranger && parts > MOST_PARTS_OF_STRANGERS)
    throw new Refusal('INVALID_ARGUMENT', 'The request has too many parts.');
  return JSON.parse(text);
}
