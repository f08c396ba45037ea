import type { DocumentReference } from 'firebase/firestore';
import { readWithoutCache } from '../../ground/bulk';
import { followAlways } from '../../ground/listeners';
import { readSoon } from '../../ground/reading';
import { asEntries, asLine, asMap, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { systemControl } from '../../shell/system-control-record';

/** Linen settings that all stores share. */
export interface LinenCatalogue {
  /** The store that is the company's own laundry; empty when there is none. */
  main_hub: string;
  /** The names of the linen items. */
  items: string[];
  /** The names of the outside laundries. */
  destinations: string[];
}

/** The linen catalogue until the company saves its own. */
const BUILT_IN: LinenCatalogue = {
  main_hub: '',
  items: ['Lenzuola Singole', 'Lenzuola Matrimoniali', 'Asciugamani', 'Torcioni Cucina'],
  destinations: ['Lavanderia Esterna'],
};

const place = () => systemControl() as DocumentReference<{ lavanderia_globale?: unknown }>;

function catalogueFrom(stored: unknown): LinenCatalogue {
  if (stored == null) return BUILT_IN;
  const { main_hub, items, destinations } = asMap<Partial<LinenCatalogue>>(stored) ?? {};
  return {
    main_hub: asLine(main_hub)?.trim() ?? '',
    items: asEntries(items, asLine),
    destinations: asEntries(destinations, asLine),
  };
}

export const followCatalogue = (show: (catalogue: LinenCatalogue) => void) =>
  followAlways(place(), (found) => show(catalogueFrom(found.data()?.lavanderia_globale)));

/** Reads the company's laundries. There are none until the company has saved its own catalogue. */
export async function readLaundries(): Promise<Pick<LinenCatalogue, 'main_hub' | 'destinations'>> {
  // If the server cannot be read, use the laundries in this device's cache: without them, linen would count in the
  // wrong place.
  const settings = await readWithoutCache(place()).catch(async () => (await readSoon(place())).data());
  const stored = settings?.lavanderia_globale;
  return stored == null ? { main_hub: '', destinations: [] } : catalogueFrom(stored);
}

/** Changes the server's current catalogue, so that simultaneous changes of two users are kept. */
export const changeCatalogue = (change: (catalogue: LinenCatalogue) => LinenCatalogue) =>
  changeOnServer(async (transaction) => {
    const stored = (await transaction.get(place())).data()?.lavanderia_globale;
    const before = stored == null ? BUILT_IN : asMap<Partial<LinenCatalogue>>(stored);
    const items = changeable(before?.items, asLine);
    const destinations = changeable(before?.destinations, asLine);
    const after = change({
      ...catalogueFrom(stored),
      items: items.entries,
      destinations: destinations.entries,
    });
    const lavanderia_globale = {
      ...after,
      items: items.storedAs(after.items),
      destinations: destinations.storedAs(after.destinations),
    };
    transaction.set(place(), { lavanderia_globale }, { merge: true });
  });
