import type { DocumentReference } from 'firebase/firestore';
import { readWithoutCache } from '../../ground/bulk';
import { followAlways } from '../../ground/listeners';
import { readSoon } from '../../ground/reading';
import { asEntries, asLine, asMap, changeable } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { systemControl } from '../../shell/system-control-record';

/** What all stores share about their linen. */
export interface LinenCatalogue {
  /** The store that is the company's own laundry; empty when there is none. */
  main_hub: string;
  /** The names of the items of linen. */
  items: string[];
  /** The names of the outside laundries. */
  destinations: string[];
}

/** What a company begins with, until it saves something of its own. */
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

/** The laundries that somebody has chosen. What a company begins with is none of them. */
export async function readLaundries(): Promise<Pick<LinenCatalogue, 'main_hub' | 'destinations'>> {
  // Where the quick answer is lost, this device as a rule remembers them: without them all linen would be somewhere else.
  const settings = await readWithoutCache(place()).catch(async () => (await readSoon(place())).data());
  const stored = settings?.lavanderia_globale;
  return stored == null ? { main_hub: '', destinations: [] } : catalogueFrom(stored);
}

/** Changes the catalogue as the server has it now, so that what two people do at once is kept. */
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
