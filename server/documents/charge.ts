import { channel } from 'node:diagnostics_channel';

/** Documents that a cloud project would have charged for, and what was asked for. */
export interface Charge {
  place: string;
  documents: number;
}

const charges = channel('zelu.documents-read');

/** Tells whoever measures what a day would cost on a cloud project. Where nobody does, nothing happens. */
export function charge(place: string, documents: number) {
  if (documents > 0 && charges.hasSubscribers) charges.publish({ place, documents } satisfies Charge);
}

/** A query costs a document also where it finds none. */
export const chargeQuery = ({ path, group }: { path: string; group?: string }, found: number) =>
  charge(group === undefined ? path : `*/${group}`, Math.max(1, found));

/** What the access rules look up is charged like any other document. */
export const chargeRules = (reads: number) => charge('access rules', reads);

/** The largest part of an index that is counted for the price of one document. */
const COUNTED_FOR_ONE = 1000;

export const chargeCount = (query: { path: string; group?: string }, count: number) =>
  chargeQuery(query, Math.ceil(count / COUNTED_FOR_ONE));
