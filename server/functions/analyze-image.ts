import { oneAtATime } from '../one-at-a-time';
import { Refusal } from '../refusal';
import type { ReadPhoto } from '../thermometer/photo-reader';
import type { CallableFunction } from './functions';

/** How many photos of one account the server accepts at once, to read the numbers in them: enough for staff. */
const MAX_PENDING = 5;

/**
 * Reads the number on a photo of a display, such as a thermometer's. The photo is a JPEG file as base64. Returns a
 * number only if it is certain.
 */
export function analyzeImage(readPhoto: ReadPhoto): CallableFunction {
  const inTurn = oneAtATime(MAX_PENDING, () => new Refusal('RESOURCE_EXHAUSTED', 'Too many photos at once.'));
  return async (data, caller) => {
    if (!caller) throw new Refusal('UNAUTHENTICATED', 'Sign in to have a photo read.');
    if (!caller.hasRole) throw new Refusal('PERMISSION_DENIED', 'Only staff can have a photo read.');
    const image = typeof data === 'object' && data !== null && 'image' in data ? data.image : undefined;
    if (typeof image !== 'string') throw new Refusal('INVALID_ARGUMENT', 'The photo is missing.');
    const number = await inTurn(caller.uid, () => readPhoto(Buffer.from(image, 'base64')));
    return number === null ? { success: false } : { success: true, rawText: number };
  };
}
