import type { CollectionReference, DocumentReference } from 'firebase/firestore';
import type { Row } from './bulk';
import { divided, MAX_IDS_PER_QUERY } from './chunks';
import { readWatched } from './watched';

/*
 * Reads records of hundreds of stores with a few collection group queries. This needs a network, and a role that may
 * see the whole company.
 */

/**
 * Returns the records of each collection. One query reads them all, so all collections must have the same name. For
 * instance, each store has a collection for its equipment.
 */
export async function readAllOfEach<T>(collections: CollectionReference<T>[]): Promise<Row<T>[][]> {
  const [from] = collections;
  const found = from ? await readWatched(from.id, { everywhere: true, from }) : [];
  const rows = new Map(collections.map(({ path }): [string, Row<T>[]] => [path, []]));
  for (const { id, path, data } of found) rows.get(path.slice(0, path.lastIndexOf('/')))?.push({ id, data });
  return collections.map(({ path }) => rows.get(path)!);
}

/**
 * Reads one document of each store, such as its schedule. Always pass all stores: a call with a different list can
 * cancel the previous one.
 */
export async function readEach<T>(places: DocumentReference<T>[]): Promise<(T | undefined)[]> {
  const found = await Promise.all(
    divided(places, MAX_IDS_PER_QUERY).map((portion, number) =>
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
