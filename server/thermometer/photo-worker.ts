import { parentPort } from 'node:worker_threads';
import { decode } from 'jpeg-js';
import { type Picture, readDisplay } from './display';

// The thread that reads photos. Each message is a JPEG file, each answer the number on its display or null.

parentPort!.on('message', (photo: Uint8Array) => {
  const picture = decoded(photo);
  parentPort!.postMessage(picture && readDisplay(picture));
});

function decoded(photo: Uint8Array): Picture | null {
  try {
    return decode(photo, { useTArray: true, maxResolutionInMP: 4, maxMemoryUsageInMB: 128 });
  } catch {
    return null; // No picture, or one that is too large.
  }
}
