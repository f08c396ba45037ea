import { type CollectionReference, collection, doc, Timestamp } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { type Progress, type StoredFile, storeFile } from '../ground/files';
import { addNew } from '../ground/new-records';
import { asDeadline, asMoment, asName, asText, readAs } from '../ground/stored';
import { storeCollection } from '../stores/store-record';
import { removeWithFile } from './removal-record';

/** An uploaded document: its file and its name. */
export interface Paper extends StoredFile {
  nome: string;
  /** When the document was uploaded, in epoch milliseconds. Old records may lack it. */
  timestamp?: number;
  /** The calendar day on which a vehicle's paper expires. */
  scadenza?: string | null;
  /** E-mail address of the user who uploaded the document. */
  operatore?: string;
}

/** The collection of one kind of papers, and the storage folder of their files. */
export interface Archive {
  papers: CollectionReference<Paper>;
  folder: string;
}

const asPapers = (place: CollectionReference) =>
  place.withConverter(
    readAs(({ nome, timestamp, scadenza, file_url, file_path }) => ({
      nome: asName(nome),
      timestamp: asMoment(timestamp instanceof Timestamp ? timestamp.toMillis() : timestamp),
      scadenza: asDeadline(scadenza) ?? null,
      file_url: asText(file_url) ?? '',
      file_path: asText(file_path) ?? '',
    })),
  );

/** A van's papers, such as registration and insurance. */
export const vehiclePapers = (store: string): Archive => ({
  papers: asPapers(storeCollection(store, 'documenti_mezzo')),
  folder: `locali_docs/${store}`,
});

/** A store's papers on safety at work. */
export const storeSafetyPapers = (store: string): Archive => ({
  papers: asPapers(storeCollection(store, 'sicurezza_docs')),
  folder: `locali/${store}/sicurezza`,
});

/** The company's papers on safety at work. Stores with a safety tab show them there, too. */
export const groupSafetyPapers = (): Archive => ({
  papers: asPapers(collection(db, 'sicurezza_globale_docs')),
  folder: 'sicurezza_globale',
});

export const storePaper = ({ folder }: Archive, file: File, progress?: Progress) =>
  storeFile(`${folder}/${Date.now()}_${file.name}`, file, progress);

export const filePaper = ({ papers }: Archive, paper: Omit<Paper, 'timestamp'>) =>
  addNew(papers, { ...paper, timestamp: +storeNow() });

export const removePaper = ({ papers }: Archive, id: string, path?: string) =>
  removeWithFile(doc(papers, id), path);
