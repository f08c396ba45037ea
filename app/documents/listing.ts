import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { follow, followAlways } from '../ground/listeners';
import { element } from '../ground/page';
import { isAnswer, type Listed, withId } from '../ground/reading';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';

interface Listing<T> {
  /** The element that shows the list. */
  place: string;
  from: CollectionReference<T>;
  /** The database leaves out of an ordered list what lacks the field: old records are put in order here. */
  order: (one: T, other: T) => number;
  row: (record: Listed<T>) => unknown;
  reading: string;
  none: string;
  look?: 'list' | 'records';
  /** Goes on when a store is left. */
  outlivesStore?: boolean;
}

/** What stops the lists that no store's end stops, by their places. */
const stopEarlier = new Map<string, () => void>();

/** Shows all records of a place, and goes on showing how they change until the same list is shown of another store. */
export function showList<T>({ place, from, order, row, reading, none, look, outlivesStore }: Listing<T>) {
  const list = element(place);
  if (!list) return;
  render(html`<p class="empty">⏳ ${reading}</p>`, list);
  const show = (found: QuerySnapshot<T>) => {
    const records = found.docs.map(withId);
    const nobodyKnows = html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`;
    render(isAnswer(found) ? listed(records.sort(order), row, none, look) : nobodyKnows, list);
  };
  const failed = ({ message }: Error) =>
    render(html`<p class="notice bad" role="alert">${text('js_errore_server')} ${message}</p>`, list);
  stopEarlier.get(place)?.();
  if (outlivesStore) stopEarlier.set(place, followAlways(from, show, failed));
  else follow(place, from, show, failed);
}

/** Newest first. What has no date comes last. */
export const latestFirst = (one: { timestamp?: number }, other: { timestamp?: number }) =>
  (other.timestamp ?? 0) - (one.timestamp ?? 0);

/** A link that opens a stored file beside the page; nothing where there is none. */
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
