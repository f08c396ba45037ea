import { closeSync, fstatSync, openSync, readSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Charge } from '../../server/documents/charge';
import type { Server } from '../server';

/**
 * How many document reads a cloud project would charge for, by collection. Reads by the access rules are counted
 * separately.
 */
export type Reads = Map<string, number>;

/** An action counts as complete after this time without reads, in ms. */
const QUIET_TIME = 1500;
const MAX_WAIT = 30_000;

/** Starts a server that logs the document reads that a cloud project would charge for. */
export async function startCounting(server: Server) {
  const file = join(server.folder, 'charges');
  writeFileSync(file, '');
  const noting = pathToFileURL(join(import.meta.dirname, 'note-charges.mjs'));
  await server.start({ NODE_OPTIONS: `--import ${noting}`, CHARGES: file });
  const log = openSync(file, 'r');
  let place = 0;

  /** Returns the document reads since the last call, by collection. */
  function take(): Reads {
    const size = fstatSync(log).size - place;
    const text = Buffer.alloc(size);
    readSync(log, text, 0, size, place);
    place += size;
    const counts = new Map<string, number>();
    for (const line of text.toString().split('\n').filter(Boolean)) {
      const { place, documents }: Charge = JSON.parse(line);
      const kind = collectionOf(place);
      counts.set(kind, (counts.get(kind) ?? 0) + documents);
    }
    return counts;
  }

  async function waitUntilQuiet() {
    const began = Date.now();
    for (let size = -1, since = began; Date.now() - since < QUIET_TIME && Date.now() - began < MAX_WAIT; ) {
      const now = fstatSync(log).size;
      if (now !== size) since = Date.now();
      size = now;
      await new Promise((next) => setTimeout(next, 50));
    }
  }

  return {
    /** Runs an action, and returns the reads from its start until the server is quiet again. */
    async after(act: () => Promise<unknown>) {
      await waitUntilQuiet();
      take();
      await act();
      await waitUntilQuiet();
      return take();
    },
    end: () => closeSync(log),
  };
}

/** Returns the last collection name in a path, so that the reads of all stores are added up. */
function collectionOf(place: string) {
  const names = place.split('/');
  return names.findLast((_, index) => index % 2 === 0) ?? place;
}

export const sumOf = (reads: Reads) => [...reads.values()].reduce((sum, one) => sum + one, 0);
