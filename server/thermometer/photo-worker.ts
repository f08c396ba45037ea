import { parentPort } from 'node:worker_threads';
import { decode } from 'jpeg-js';
import { type Picture, readDisplay } from './display';

// Thread that reads photos. It receives JPEG files, and returns the number on the display or null.

parentPort!.on('message', (photo: Uint8Array) => {
  const picture = decoded(photo);
  parentPort!.postMessage(picture && readDisplay(picture));
});

function decoded(photo: Uint8Array): Picture | null {
  try {
    return decode(photo, { useTArray: true, maxResolutionInMP: 4, maxMemoryUsageInMB: 128 });
  } catch {
    return null; // Not a JPEG file, or too large.
  }
}
