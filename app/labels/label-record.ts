import {
  type CollectionReference,
  collection,
  deleteDoc,
  doc,
  serverTimestamp,
  setDoc,
  type Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { db } from '../ground/database';
import { groupList } from '../ground/group-list';
import { isAnswer, type Listed, readKnown, readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { asLine, asMeasure, asName, changesOf, type Kinds, readAs, settle } from '../ground/stored';
import { inOrder } from '../ground/text-order';
import { spoken } from '../shell/dictionary';
import { type CATEGORIES, UNSORTED } from './categories';
import { HOUR_FIELDS, type Hours } from './phases';

/** A label in the group's catalogue: a product with its shelf lives. Its code is its ID. */
export interface MasterLabel extends Hours {
  codice: string;
  nome: string;
  /** The product's category: one of `CATEGORIES`, or any other text that a different program has stored. */
  categoria: (typeof CATEGORIES)[number]['value'] | (string & {});
  creato_il?: Timestamp;
  modificato_il?: Timestamp;
}

export type ListedLabel = Listed<MasterLabel>;

/**
 * Unreadable shelf lives become `NaN`. With `undefined`, the group's shelf life would apply to the store, and may be
 * longer.
 */
export const AS_HOURS = Object.fromEntries(HOUR_FIELDS.map((field) => [field, asMeasure])) as Kinds<Hours>;

const labelRecords = (): CollectionReference<MasterLabel> =>
  collection(db, 'catalogo_etichette_master').withConverter(
    readAs((stored) => ({
      ...settle(stored, AS_HOURS),
      codice: asName(stored.codice),
      nome: asName(stored.nome),
      categoria: asLine(stored.categoria) || UNSORTED,
    })),
  );

/** All labels of the group, by name. */
export const masterLabels = groupList(labelRecords, (one, other) => inOrder(one.nome, other.nome));

/**
 * Finds the label with exactly this name. Asks the server if the cache has none: otherwise, food would get no expiry
 * date.
 */
export async function labelNamed(nome: string) {
  const { records, isCurrent } = masterLabels;
  if (isCurrent) return { label: records.find((label) => label.nome === nome), isCurrent };
  const named = select({ from: labelRecords(), where: [['nome', '==', nome]], limit: 1 });
  const known = await readKnown(named);
  const { docs, metadata } = isAnswer(known) ? known : await readOnServer(named);
  return { label: docs[0]?.data(), isCurrent: !metadata.fromCache };
}

/**
 * Saves a label. A new one overwrites an existing label with the same code. When editing, only changed fields are
 * written, since a colleague may have shortened another shelf life meanwhile.
 */
export function saveLabel(label: Omit<MasterLabel, 'creato_il' | 'modificato_il'>, before?: MasterLabel) {
  if (label.codice.includes('/'))
    throw new Error(spoken('Il codice non può contenere "/".', 'A code cannot contain "/".'));
  const place = doc(labelRecords(), label.codice);
  const now = serverTimestamp();
  return before
    ? updateDoc(place, { ...changesOf(label, before), modificato_il: now })
    : setDoc(place, { ...label, modificato_il: now, creato_il: now }, { merge: true });
}

export const deleteLabel = (code: string) => deleteDoc(doc(labelRecords(), code));
