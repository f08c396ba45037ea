import type { CollectionReference } from 'firebase/firestore';
import { asDeadline, asStory, settled } from '../ground/stored';
import { storeCollection } from '../stores/store-record';

/** What somebody who works in a store has to renew. It is kept elsewhere, and only printed here. */
interface Certificates {
  nome?: string;
  mansione?: string;
  /** Calendar days. */
  scadenza_haccp?: string;
  scadenza_visita?: string;
}

export const certificatesOf = (store: string): CollectionReference<Certificates> =>
  storeCollection(store, 'personale_haccp').withConverter(
    settled<Certificates>({
      nome: asStory as () => string,
      mansione: asStory as () => string,
      scadenza_haccp: asDeadline as () => string,
      scadenza_visita: asDeadline as () => string,
    }),
  );
