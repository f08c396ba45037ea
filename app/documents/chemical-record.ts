import { type CollectionReference, type DocumentReference, doc, setDoc, updateDoc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { deleteFile, type Progress, type StoredFile, storeFile } from '../ground/files';
import { addNew } from '../ground/new-records';
import { readSoon } from '../ground/reading';
import { asMap, asName, asText, asTexts, asWords, readAs } from '../ground/stored';
import { inOrder } from '../ground/text-order';
import { changeOnServer } from '../ground/writing';
import { type StoreRecord, storeCollection, storeRecord, storeRecords } from '../stores/store-record';
import { removeWithFile } from './removal-record';

/** A chemical product with its safety data sheet, in the catalogue of a store. */
export interface Chemical {
  nome: string;
  cod_interno: string;
  /** The manufacturer's code for the product. */
  cod_casa: string;
  cod_ufi: string;
  ubicazione: string;
  formato_pezzo: string;
  /** How many pieces of the chemical the store keeps at most. Stored as text, since it is only displayed. */
  scorta_max: string;
  /** The pictograms on the product's label. */
  pittogrammi: string[];
  file_url: string | null;
  file_path: string | null;
  timestamp?: number;
}

export type ListedChemical = Chemical & { id: string };

/** Sorts by name, in the same order as the database. */
export const byName = (one: { nome: string }, other: { nome: string }) => inOrder(one.nome, other.nome);

/** A product that a store uses from another store's catalogue. Both records have the same ID. */
export interface ChemicalInUse {
  aggiunto_il: number;
  /** How many pieces the store keeps at most, as text; "N/D" if left empty. */
  scorta_locale: string;
}

/** Whether a store has its own catalogue, or uses that of another store. */
interface ChemicalSupply {
  mode: 'MASTER' | 'SLAVE';
  served_by: string;
}

export const catalogueOf = (store: string): CollectionReference<Chemical> =>
  storeCollection(store, 'sds_catalogo').withConverter(
    readAs((stored) => ({
      nome: asWords(stored.nome),
      cod_interno: asWords(stored.cod_interno),
      cod_casa: asWords(stored.cod_casa),
      cod_ufi: asWords(stored.cod_ufi),
      ubicazione: asWords(stored.ubicazione),
      formato_pezzo: asWords(stored.formato_pezzo),
      scorta_max: asName(stored.scorta_max),
      pittogrammi: asTexts(stored.pittogrammi),
      file_url: asText(stored.file_url) ?? null,
      file_path: asText(stored.file_path) ?? null,
    })),
  );

export const chemicalsInUse = (store: string): CollectionReference<ChemicalInUse> =>
  storeCollection(store, 'sds_scelti').withConverter(
    readAs(({ aggiunto_il, scorta_locale }) => ({ aggiunto_il, scorta_locale: asName(scorta_locale) })),
  );

/** A store's record, with the setting that tells which catalogue of chemicals it uses. */
interface SuppliedStore extends StoreRecord {
  sds_config?: Partial<ChemicalSupply>;
}

const suppliedStore = (store: string) => storeRecord(store) as DocumentReference<SuppliedStore>;

/**
 * Returns which catalogue of chemicals a store uses. By default, it is another store's, which a manager has to choose.
 */
function supplyOf(record: SuppliedStore | undefined): ChemicalSupply {
  const { mode, served_by } = asMap<Partial<ChemicalSupply>>(record?.sds_config ?? {}) ?? {};
  return { mode: mode === 'MASTER' ? mode : 'SLAVE', served_by: asText(served_by) ?? '' };
}

export const readSupply = async (store: string) => supplyOf((await readSoon(suppliedStore(store))).data());

export const changeSupply = (store: string, sds_config: ChemicalSupply) =>
  updateDoc(suppliedStore(store), { sds_config });

/** Returns the stores that have their own catalogue. */
export const readCentralStores = async () =>
  (await readSoon(storeRecords())).docs
    .filter((store) => supplyOf(store.data()).mode === 'MASTER')
    .map(({ id }) => id);

export const storeSheet = (store: string, sheet: File, progress?: Progress) =>
  storeFile(`locali/${store}/sds/${Date.now()}_sds.pdf`, sheet, progress);

export const addChemical = (store: string, chemical: Chemical) =>
  addNew(catalogueOf(store), { ...chemical, timestamp: +storeNow() });

/** Replaces a product's safety data sheet. Deletes the old file last, when no record refers to it any more. */
export async function replaceSheet(store: string, id: string, sheet: StoredFile) {
  const replaced = await changeOnServer(async (transaction) => {
    const found = await transaction.get(doc(catalogueOf(store), id));
    transaction.update(found.ref, { ...sheet });
    return found.data()?.file_path ?? null;
  });
  if (replaced) await deleteFile(replaced);
}

export const removeChemical = (store: string, id: string, path?: string | null) =>
  removeWithFile(doc(catalogueOf(store), id), path);

export const useChemical = (store: string, id: string, scorta_locale: string) =>
  setDoc(doc(chemicalsInUse(store), id), { aggiunto_il: +storeNow(), scorta_locale });

export const dropChemical = (store: string, id: string) => removeWithFile(doc(chemicalsInUse(store), id));
