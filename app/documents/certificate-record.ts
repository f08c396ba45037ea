import type { CollectionReference } from 'firebase/firestore';
import { asDeadline, asStory, settled } from '../ground/stored';
import { storeCollection } from '../stores/store-record';

/** An employee's certificates. This application only prints them: it never writes them. */
interface Certificates {
  nome?: string;
  mansione?: string;
  /** Expiry dates, as calendar days. */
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
