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

/** Another sheet that a dish or a menu is made of, as it was called when the recipe was saved. */
export interface Component {
  id: string;
  nome: string;
  categoria: string;
}

/** What head office says of a raw material, a dish or a menu: written here, or as a file. */
export interface AllergenSheet {
  nome: string;
  categoria?: SheetCategory;
  /** Whether it was written here; else `file_url` has it. */
  is_digital: boolean;
  /** When it was last saved, by the clock of that device. */
  timestamp_modifica?: number;
  /** Some are old enough to have a number. */
  timestamp_creazione?: Timestamp | number;
  /** One that is withdrawn stays, for the stores and menus that use it. */
  deleted?: boolean;
  timestamp_deleted?: number;
  /** Code of the product in the group's catalogue. */
  magazzino_ref?: string;
  file_url?: string | null;
  file_path?: string | null;
  ingredienti?: string;
  /** Separated by commas. */
  tracce?: string;
  /** A pictogram and a name in some language each: `allergenOf` says what it means. */
  allergeni_list?: string[];
  stati_lavorazione?: string[];
  /** Of a dish or a menu. */
  componenti_ricetta?: Component[];
}

/** One without a sheet of its own still has a name, under which waiters and guests leave it out. */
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

/**
 * How a sheet is read, in the group's catalogue as in a store's copy with its own fields. It always has a name, and
 * nothing but its file can be said to be none.
 */
export const asSheet = <T extends AllergenSheet>(more: Kinds<T> = {}) =>
  readAs<T>((stored) => {
    const said = Object.entries(stored).filter(
      ([field, value]) => value !== null || field.startsWith('file_'),
    );
    const sheet = settle<T>(Object.fromEntries(said), { ...SHEET_FIELDS, ...more });
    return { ...sheet, nome: asName(stored.nome) };
  });

/** The sheets of the whole group, withdrawn ones included. Guests read them too. */
export const sheetRecords = (): CollectionReference<AllergenSheet> =>
  collection(db, 'allergeni_catalogo').withConverter(asSheet());

/** One sheet, withdrawn or not; `undefined` when there is none. */
export const readSheet = async (id: string) => (await readSoon(doc(sheetRecords(), id))).data();

/** The same for whoever is about to write it anew: what this device remembers would undo what a colleague has corrected. */
export const readSheetToChange = async (id: string) => (await readOnServer(doc(sheetRecords(), id))).data();

/** What a sheet says after a change. A field that is given as `undefined` is one that it no longer has. */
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
 * The ingredients of a recipe after somebody has changed the list that they had before them. One that a colleague has added
 * meanwhile stays, and with it what it holds.
 */
function recipeAfter(stored: Component[], before: Component[], chosen: Component[]): Component[] {
  const isIn = (list: Component[], { id, nome }: Component) =>
    list.some((one) => (id ? one.id === id : one.nome === nome));
  const added = stored.filter((one) => !isIn(before, one) && !isIn(chosen, one));
  return [...chosen, ...added];
}

/**
 * Saves what somebody has changed of a sheet. The rest is left to whoever else is at work on it: an allergen for one, or an
 * ingredient that holds one.
 */
export function changeSheet(before: Listed<AllergenSheet>, now: Change) {
  const isNews = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field as keyof AllergenSheet]);
  const change: Change = Object.fromEntries(Object.entries(now).filter(isNews));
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
      merged.componenti_ricetta = recipeAfter(
        asComponents(stored?.componenti_ricetta),
        before.componenti_ricetta ?? [],
        recipe,
      );
    transaction.update(record, fieldsOf(merged));
  });
}

/** Takes a sheet out of the catalogue. The stores that use it are told so. */
export const withdrawSheet = (id: string) =>
  updateDoc(doc(sheetRecords(), id), { deleted: true, timestamp_deleted: +storeNow() });
