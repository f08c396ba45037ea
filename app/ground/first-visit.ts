import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { readManyOnServer } from './bulk';
import type { Listed } from './group-list';
import { follow, stopOf } from './listeners';
import { isAnswer } from './reading';

/*
 * What a device follows, it stores, and a slow tablet needs seconds for hundreds of records. On its first visit to a list
 * it reads them past that.
 */

const markOf = ({ path }: CollectionReference<unknown>) => `stored ${path}`;

/** Whether this device has ever stored the whole of a collection. */
export const isStored = (source: CollectionReference<unknown>) =>
  localStorage.getItem(markOf(source)) !== null;

/** Notes it once the server has confirmed what the device has; says whether it has. */
export function noteStored(source: CollectionReference<unknown>, { metadata }: QuerySnapshot<unknown>) {
  if (!metadata.fromCache && !isStored(source)) localStorage.setItem(markOf(source), 'true');
  return !metadata.fromCache;
}

export const listedOf = <T>({ docs }: QuerySnapshot<T>): Listed<T>[] =>
  docs.map((record) => ({ ...record.data(), id: record.id }));

export const readPastCache = async <T>(source: CollectionReference<T>): Promise<Listed<T>[]> =>
  (await readManyOnServer({ from: source })).map(({ id, data }) => ({ ...data, id }));

/** Follows a list of the open store that may have hundreds of records, in a slot. */
export function followList<T>(
  slot: string,
  source: CollectionReference<T>,
  show: (records: Listed<T>[]) => void,
) {
  let isShown = false;
  follow(slot, source, (found) => {
    noteStored(source, found);
    if (!isAnswer(found)) return;
    isShown = true;
    show(listedOf(found));
  });
  if (isStored(source)) return;
  const mine = stopOf(slot);
  readPastCache(source).then((read) => {
    if (!isShown && mine === stopOf(slot)) show(read);
  }, console.info);
}
