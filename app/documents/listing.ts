import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { follow, followAlways } from '../ground/listeners';
import { element } from '../ground/page';
import { isAnswer, type Listed, withId } from '../ground/reading';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';

interface Listing<T> {
  /** ID of the page element in which the records are listed. */
  place: string;
  from: CollectionReference<T>;
  /** Sorts the records in the browser: a sorted query would omit old records that lack the sort field. */
  order: (one: T, other: T) => number;
  row: (record: Listed<T>) => unknown;
  reading: string;
  none: string;
  look?: 'list' | 'records';
  /** Whether the list stays up to date after the user leaves the store. */
  outlivesStore?: boolean;
}

/** For each list with `outlivesStore`, the function that stops its updates. The key is the ID of the list's element. */
const stopFunctions = new Map<string, () => void>();

/**
 * Shows a list and keeps it updated. The updates end when the user enters or leaves a store, unless `outlivesStore` is
 * set.
 */
export function showList<T>({ place, from, order, row, reading, none, look, outlivesStore }: Listing<T>) {
  const list = element(place);
  if (!list) return;
  render(html`<p class="empty">⏳ ${reading}</p>`, list);
  const show = (found: QuerySnapshot<T>) => {
    const records = found.docs.map(withId);
    const offlineNotice = html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`;
    render(isAnswer(found) ? listed(records.sort(order), row, none, look) : offlineNotice, list);
  };
  const failed = ({ message }: Error) =>
    render(html`<p class="notice bad" role="alert">${text('js_errore_server')} ${message}</p>`, list);
  stopFunctions.get(place)?.();
  if (outlivesStore) stopFunctions.set(place, followAlways(from, show, failed));
  else follow(place, from, show, failed);
}

/** Sorts records, newest first. Those without a date come last. */
export const latestFirst = (one: { timestamp?: number }, other: { timestamp?: number }) =>
  (other.timestamp ?? 0) - (one.timestamp ?? 0);

/** A link to a stored file; nothing if there is no file. */
export const fileLink = (
  file_url: string | null | undefined,
  name: string,
  words = text('js_apri_btn') as string,
  look = 'btn btn-quiet',
) => {
  const address = fileAddress(file_url);
  return address
    ? html`<a class=${look} href=${address} target="_blank" rel="noopener" aria-label="${words}: ${name}">${words}</a>`
    : nothing;
};
