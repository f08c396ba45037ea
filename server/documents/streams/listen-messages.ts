import type { Refusal } from '../../refusal';
import type { Micros, StoredDocument } from '../model';
import { nameOf } from '../values/names';
import { timeText } from '../values/times';
import { wireText } from '../values/wire';

/**
 * The messages from the server to a page, as JSON. A target is the number that the page has given to one of its
 * listeners.
 */

const targetChange = (content: object) => JSON.stringify({ targetChange: content });

export const added = (target: number) => targetChange({ targetChangeType: 'ADD', targetIds: [target] });

/** Tells the page to drop its results for this target. The server then sends all results again. */
export const reset = (target: number) => targetChange({ targetChangeType: 'RESET', targetIds: [target] });

export const removed = (target: number, cause?: Refusal) =>
  targetChange({ targetChangeType: 'REMOVE', targetIds: [target], cause: cause?.toStream() });

/** Tells the page that it has received all changes of this target up to this time. */
export const current = (target: number, time: Micros) =>
  targetChange({ targetChangeType: 'CURRENT', targetIds: [target], ...asOf(time) });

/** Tells the page that all its targets are complete up to this time. Only now does it show the changes. */
export const consistent = (time: Micros) => targetChange(asOf(time));

const asOf = (time: Micros) => ({ resumeToken: resumeToken(time), readTime: timeText(time) });

/**
 * Tells the page how many results the target has. If the page has another number of them, it requests them all again.
 */
export const resultCount = (target: number, count: number) =>
  JSON.stringify({ filter: { targetId: target, count } });

export const documentIs = (document: StoredDocument, within: number[], left: number[] = []) =>
  `{"documentChange":{"document":${wireText(document)},"targetIds":[${within}],"removedTargetIds":[${left}]}}`;

export const documentDeleted = (path: string, left: number[], time: Micros) =>
  JSON.stringify({
    documentDelete: { document: nameOf(path), removedTargetIds: left, readTime: timeText(time) },
  });

/** Tells the page that a document no longer belongs to the results of these listeners, without sending its content. */
export const documentLeft = (path: string, left: number[], time: Micros) =>
  JSON.stringify({
    documentRemove: { document: nameOf(path), removedTargetIds: left, readTime: timeText(time) },
  });

const resumeToken = (time: Micros): string => Buffer.from(String(time)).toString('base64');

/** Returns the time that a resume token contains, or undefined if the token is invalid. */
export function timeOfToken(token: unknown): Micros | undefined {
  const time = typeof token === 'string' ? Number(Buffer.from(token, 'base64').toString()) : 0;
  return Number.isSafeInteger(time) && time > 0 ? time : undefined;
}
