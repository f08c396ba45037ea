import type { CollectionReference, DocumentReference } from 'firebase/firestore';
import type { Row } from './bulk';
import { divided, MOST_NAMES } from './portions';
import { readWatched } from './watched';

/*
 * What hundreds of stores have, read on the server with a few questions in place of hundreds. Each is about all
 * collections of one name, so only who sees the whole company may ask. Whoever asks again hears what has changed. Without
 * a network it fails.
 */

/** Reads all that some collections of one name hold: the records of each. */
export async function readAllOfEach<T>(collections: CollectionReference<T>[]): Promise<Row<T>[][]> {
  const [from] = collections;
  const found = from ? await readWatched(from.id, { everywhere: true, from }) : [];
  const rows = new Map(collections.map(({ path }): [string, Row<T>[]] => [path, []]));
  for (const { id, path, data } of found) rows.get(path.slice(0, path.lastIndexOf('/')))?.push({ id, data });
  return collections.map(({ path }) => rows.get(path)!);
}

/**
 * Reads one document of each store, such as its schedule. All who ask name all stores: who asked for a few would end the
 * question of the others, who wait for its answer.
 */
export async function readEach<T>(places: DocumentReference<T>[]): Promise<(T | undefined)[]> {
  const found = await Promise.all(
    divided(places, MOST_NAMES).map((portion, number) =>
      readWatched(`${portion[0]!.id} ${number}`, {
        everywhere: true,
        from: portion[0]!.parent,
        places: portion.map(({ path }) => path),
      }),
    ),
  );
  const records = new Map(found.flat().map(({ path, data }) => [path, data]));
  return places.map(({ path }) => records.get(path));
}
