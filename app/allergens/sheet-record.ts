import {
  type CollectionReference,
  collection,
  deleteField,
  doc,
  type PartialWithFieldValue,
  serverTimestamp,
  setDoc,
  Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { type Listed, readOnServer, readSoon } from '../ground/reading';
import {
  asLine,
  asMoment,
  asName,
  asRecords,
  asStory,
  asTexts,
  type Kinds,
  readAs,
  settle,
} from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { entriesFrom, storedAfter, wordsFrom } from './eu-allergens';

const CATEGORIES = ['Singolo Piatto', 'Materia Prima', 'Menù Completo'] as const;
export type SheetCategory = (typeof CATEGORIES)[number];

/** An ingredient of a dish or a menu, with its name at the time when the recipe was saved. */
export interface Component {
  id: string;
  nome: string;
  categoria: string;
}

/** Head office's allergen sheet for a raw material, a dish or a menu: typed in, or a file. */
export interface AllergenSheet {
  nome: string;
  categoria?: SheetCategory;
  /** `true` if the sheet was filled in as a form, `false` if a file was uploaded instead (`file_url`). */
  is_digital: boolean;
  /**
   * When the sheet was last saved, in epoch ms: the device's time or, if its clock is known to be wrong, the server's.
   */
  timestamp_modifica?: number;
  /** When the sheet was created. Old sheets store a number instead of a `Timestamp`. */
  timestamp_creazione?: Timestamp | number;
  /** Whether the sheet was withdrawn. The record stays for stores and menus that use it. */
  deleted?: boolean;
  timestamp_deleted?: number;
  /** Code of the warehouse product to which a raw material is linked. */
  magazzino_ref?: string;
  file_url?: string | null;
  file_path?: string | null;
  ingredienti?: string;
  /** Possible traces of allergens, separated by commas. */
  tracce?: string;
  /**
   * Each entry is usually an icon and a name, in Italian or English, but may be any text. `allergensIn` finds the
   * allergens.
   */
  allergeni_list?: string[];
  stati_lavorazione?: string[];
  /** The ingredients of a dish or a menu. */
  componenti_ricetta?: Component[];
}

/**
 * Reads the stored ingredients. Keeps those that are only a name: guests can still choose to leave them out of the
 * dish.
 */
const asComponents = (stored: unknown): Component[] =>
  asRecords<Partial<Component>>(stored)
    .map(({ id, nome, categoria }) => ({
      id: asName(id),
      nome: asName(nome),
      categoria: asName(categoria),
    }))
    .filter(({ id, nome }) => id || nome);

const SHEET_FIELDS: Kinds<AllergenSheet> = {
  categoria: (stored) => asLine(stored) as SheetCategory | undefined,
  is_digital: (stored: unknown) => stored === true,
  timestamp_modifica: asMoment,
  timestamp_creazione: (stored) => (stored instanceof Timestamp ? stored : asMoment(stored)),
  magazzino_ref: asLine,
  file_url: asStory,
  ingredienti: wordsFrom,
  tracce: wordsFrom,
  allergeni_list: entriesFrom,
  stati_lavorazione: asTexts,
  componenti_ricetta: asComponents,
};

/** The converter for allergen sheets. `more` describes the additional fields of a store's copy. */
export const asSheet = <T extends AllergenSheet>(more: Kinds<T> = {}) =>
  readAs<T>((stored) => {
    const present = Object.entries(stored).filter(
      ([field, value]) => value !== null || field.startsWith('file_'),
    );
    const sheet = settle<T>(Object.fromEntries(present), { ...SHEET_FIELDS, ...more });
    return { ...sheet, nome: asName(stored.nome) };
  });

/** The sheets of the whole group, withdrawn ones included. Guests read them too. */
export const sheetRecords = (): CollectionReference<AllergenSheet> =>
  collection(db, 'allergeni_catalogo').withConverter(asSheet());

/** Reads a sheet, even a withdrawn one. Returns `undefined` if it does not exist. */
export const readSheet = async (id: string) => (await readSoon(doc(sheetRecords(), id))).data();

/** Reads a sheet for editing, only from the server: editing an outdated text could undo a colleague's corrections. */
export const readSheetToChange = async (id: string) => (await readOnServer(doc(sheetRecords(), id))).data();

/** The changed fields of a sheet. `undefined` deletes the stored field. */
type Change = { [Field in keyof AllergenSheet]?: AllergenSheet[Field] | undefined };

const fieldsOf = (change: Change) =>
  Object.fromEntries(
    Object.entries(change).map(([field, value]) => [field, value === undefined ? deleteField() : value]),
  ) as PartialWithFieldValue<AllergenSheet>;

export const addSheet = (sheet: Change) =>
  setDoc(
    doc(sheetRecords()),
    { ...fieldsOf(sheet), timestamp_creazione: serverTimestamp(), deleted: false },
    { merge: true },
  );

/**
 * Returns the ingredients to save: those that the user has chosen, and those that a colleague has added since `before`,
 * so that their allergens are not lost.
 */
function mergeRecipe(stored: Component[], before: Component[], chosen: Component[]): Component[] {
  const isIn = (list: Component[], { id, nome }: Component) =>
    list.some((one) => (id ? one.id === id : one.nome === nome));
  const added = stored.filter((one) => !isIn(before, one) && !isIn(chosen, one));
  return [...chosen, ...added];
}

/**
 * Saves only the changed fields. A colleague may be editing the same sheet, so allergens and ingredients are merged.
 */
export function changeSheet(before: Listed<AllergenSheet>, now: Change) {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field as keyof AllergenSheet]);
  const change: Change = Object.fromEntries(Object.entries(now).filter(isChanged));
  const record = doc(sheetRecords(), before.id);
  const { allergeni_list: allergens, componenti_ricetta: recipe } = change;
  if (!allergens && !recipe) return updateDoc(record, fieldsOf(change));
  return changeOnServer(async (transaction) => {
    const stored = (await transaction.get(record.withConverter(null))).data();
    const merged: Change = { ...change };
    if (allergens)
      merged.allergeni_list = storedAfter(
        stored?.allergeni_list,
        before.allergeni_list ?? [],
        allergens,
      ) as string[];
    if (recipe)
      merged.componenti_ricetta = mergeRecipe(
        asComponents(stored?.componenti_ricetta),
        before.componenti_ricetta ?? [],
        recipe,
      );
    transaction.update(record, fieldsOf(merged));
  });
}

/** Takes a sheet out of the catalogue. The stores that use it see a notice. */
export const withdrawSheet = (id: string) =>
  updateDoc(doc(sheetRecords(), id), { deleted: true, timestamp_deleted: +storeNow() });
