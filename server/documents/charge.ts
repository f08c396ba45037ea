import { channel } from 'node:diagnostics_channel';

/** How many documents a cloud project would charge for, and where they were read. */
export interface Charge {
  place: string;
  documents: number;
}

const charges = channel('zelu.documents-read');

/** Reports reads to tools that estimate the cost of a cloud project. */
export function charge(place: string, documents: number) {
  if (documents > 0 && charges.hasSubscribers) charges.publish({ place, documents } satisfies Charge);
}

/** A query that finds nothing costs as much as one document. */
export const chargeQuery = ({ path, group }: { path: string; group?: string }, found: number) =>
  charge(group === undefined ? path : `*/${group}`, Math.max(1, found));

/** Reports how many documents the access rules have read: a cloud project charges for them, too. */
export const chargeRules = (reads: number) => charge('access rules', reads);

/** The number of index entries for which a cloud project charges one read, if a query only counts its results. */
const INDEX_ENTRIES_PER_READ = 1000;

export const chargeCount = (query: { path: string; group?: string }, count: number) =>
  chargeQuery(query, Math.ceil(count / INDEX_ENTRIES_PER_READ));
