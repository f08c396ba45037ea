import type { Refusal } from '../../refusal';
import type { Micros, StoredDocument } from '../model';
import { nameOf } from '../values/names';
import { timeText } from '../values/times';
import { wireText } from '../values/wire';

/** The messages of the listen stream, as JSON. The page chooses the target numbers. */

const targetChange = (content: object) => JSON.stringify({ targetChange: content });

export const added = (target: number) => targetChange({ targetChangeType: 'ADD', targetIds: [target] });

/** The page drops what it had for this target. The results follow again. */
export const reset = (target: number) => targetChange({ targetChangeType: 'RESET', targetIds: [target] });

export const removed = (target: number, cause?: Refusal) =>
  targetChange({ targetChangeType: 'REMOVE', targetIds: [target], cause: cause?.toStream() });

/** The page has received all about this target up to this time. */
export const current = (target: number, time: Micros) =>
  targetChange({ targetChangeType: 'CURRENT', targetIds: [target], ...asOf(time) });

/** All targets of the page are consistent as of this time. Only now does the page show the changes. */
export const consistent = (time: Micros) => targetChange(asOf(time));

const asOf = (time: Micros) => ({ resumeToken: resumeToken(time), readTime: timeText(time) });

/** How many documents the page must have. If it counts otherwise, it asks again. */
export const resultCount = (target: number, count: number) =>
  JSON.stringify({ filter: { targetId: target, count } });

export const documentIs = (document: StoredDocument, within: number[], left: number[] = []) =>
  `{"documentChange":{"document":${wireText(document)},"targetIds":[${within}],"removedTargetIds":[${left}]}}`;

export const documentDeleted = (path: string, left: number[], time: Micros) =>
  JSON.stringify({
    documentDelete: { document: nameOf(path), removedTargetIds: left, readTime: timeText(time) },
  });

/** The document left these targets, and the page learns nothing else about it. */
export const documentLeft = (path: string, left: number[], time: Micros) =>
  JSON.stringify({
    documentRemove: { document: nameOf(path), removedTargetIds: left, readTime: timeText(time) },
  });

const resumeToken = (time: Micros): string => Buffer.from(String(time)).toString('base64');

/** The time in a token of this server. Undefined for anything else. */
export function timeOfToken(token: unknown): Micros | undefined {
  const time = typeof token === 'string' ? Number(Buffer.from(token, 'base64').toString()) : 0;
  return Number.isSafeInteger(time) && time > 0 ? time : undefined;
}
