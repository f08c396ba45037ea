/*
 * Serves an in-memory document store under `/v1/` on the loopback interface, with `identify`
 * returning null for each call.
 */
import { readFileSync } from 'node:fs';
import { openDatabase } from '../database';
import { listen } from '../listen';
import { documentCalls } from './calls';
import type { Guard } from './model';
import { openToAll } from './samples';
import { openDocuments } from './store';

/** For tests: a server with documents only, in memory, and its address for the client package. */
export async function serveDocuments(guard: Guard = openToAll) {
  // The path is relative, so the working directory must hold this file, or the read throws.
  const indexes = JSON.parse(readFileSync('firestore.indexes.json', 'utf8'));
  const documents = openDocuments({ database: openDatabase(':memory:'), indexes, guard });
  const calls = documentCalls({ documents, guard, identify: async () => null });
  // Port 0 lets the system pick a free port, so concurrent servers do not collide.
  const { address, stop } = await listen({ host: '127.0.0.1', port: 0 }, [['/v1/', calls]]);
  return { address, stop, place: { host: new URL(address).host, ssl: false } };
}

export type ServedDocuments = Awaited<ReturnType<typeof serveDocuments>>;
