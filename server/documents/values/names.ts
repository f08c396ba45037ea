import { PROJECT } from '../../project';
import { Refusal, shown } from '../../refusal';

/** How the pages address the database; a document's name is this and its path. */
const ROOT = `projects/${PROJECT}/databases/(default)/documents`;

const LONGEST_ID = 1500;
const LONGEST_PATH = 6144;
const DEEPEST_PATH = 200;

/** Names of this kind belong to the database itself. */
export const isReserved = (name: string): boolean => /^__.*__$/s.test(name);

export const nameOf = (path: string): string => `${ROOT}/${path}`;

/** The path behind a name that a page has sent: of a document, a collection, or '' for the root. */
export function pathOf(name: unknown): string {
  if (name === ROOT) return '';
  if (typeof name !== 'string' || !name.startsWith(`${ROOT}/`)) {
    throw new Refusal('INVALID_ARGUMENT', `Not a name of this database: ${shown(name)}`);
  }
  const path = name.slice(ROOT.length + 1);
  const ids = path.split('/');
  if (!ids.every(isId) || ids.length > DEEPEST_PATH || Buffer.byteLength(path) > LONGEST_PATH) {
    throw new Refusal('INVALID_ARGUMENT', `Not a valid path: ${shown(path)}`);
  }
  return path;
}

export function documentPathOf(name: unknown): string {
  const path = pathOf(name);
  if (!isDocumentPath(path)) throw new Refusal('INVALID_ARGUMENT', `Not a document: ${shown(path)}`);
  return path;
}

export const isDocumentPath = (path: string): boolean => path !== '' && path.split('/').length % 2 === 0;

/** Splits a path before its last id: a document's into collection and id, a collection's into document and name. */
export function splitPath(path: string): [parent: string, id: string] {
  const slash = path.lastIndexOf('/');
  return slash < 0 ? ['', path] : [path.slice(0, slash), path.slice(slash + 1)];
}

const isId = (id: string): boolean =>
  id !== '' &&
  id !== '.' &&
  id !== '..' &&
  !isReserved(id) &&
  !hasLoneSurrogate(id) &&
  Buffer.byteLength(id) <= LONGEST_ID;

/** Half of an emoji, as careless cutting of a text leaves it, is no text that can be stored. */
export const hasLoneSurrogate = (text: string): boolean => /\p{Surrogate}/u.test(text);
