import { PROJECT } from '../../project';
import { Refusal, shown } from '../../refusal';

/** The name of each document starts with this. A slash and the document's path follow. */
const ROOT = `projects/${PROJECT}/databases/(default)/documents`;

const MAX_ID_SIZE = 1500;
const MAX_PATH_SIZE = 6144;
const MAX_PATH_DEPTH = 200;

/** Whether the database reserves this name, as it does for `__name__`. */
export const isReserved = (name: string): boolean => /^__.*__$/s.test(name);

export const nameOf = (path: string): string => `${ROOT}/${path}`;

/** Converts the name that a page sends for a document or collection to its path. The path of the root is ''. */
export function pathOf(name: unknown): string {
  if (name === ROOT) return '';
  if (typeof name !== 'string' || !name.startsWith(`${ROOT}/`)) {
    throw new Refusal('INVALID_ARGUMENT', `Not a name of this database: ${shown(name)}`);
  }
  const path = name.slice(ROOT.length + 1);
  const ids = path.split('/');
  if (!ids.every(isId) || ids.length > MAX_PATH_DEPTH || Buffer.byteLength(path) > MAX_PATH_SIZE) {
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

/** Splits a path before its last part: "a/b/c" into "a/b" and "c". */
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
  Buffer.byteLength(id) <= MAX_ID_SIZE;

/**
 * Whether a text contains half a character, such as half an emoji after a cut in the wrong place. The database cannot
 * store that.
 */
export const hasLoneSurrogate = (text: string): boolean => /\p{Surrogate}/u.test(text);
