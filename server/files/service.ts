/*
 * Routes requests for a single bucket: its root path takes lists and uploads, and a longer path
 * names one file to read or delete. The inner functions share `files`, and each request gets its
 * own `mustBeAllowed`, which asks the guard on behalf of that request's sender. Refusals are
 * thrown, not written to the response here. Reading with a file's token and continuing a begun
 * upload are the two cases that do not ask the guard in this code.
 */
import type { Identify } from '../caller';
import type { Lookup } from '../documents/model';
import { type HttpRequest, type HttpResponse, type Service, sendJson, tokenOf } from '../http';
import { Refusal } from '../refusal';
import { download } from './download';
import type { FileAction, FileGuard, FileRecord } from './model';
import type { Files, MayStore, StoredFile } from './store';
import { uploads } from './upload';

const BUCKET = 'local';
const ROOT = `/v0/b/${BUCKET}/o`;
const MAX_PAGE_SIZE = 1000;

/**
 * Throws if the access rules do not allow the sender of the request to do `action` with the file or folder at `path`.
 */
type MustBeAllowed = (
  action: FileAction,
  path: string,
  change: { before?: FileRecord; after?: FileRecord },
) => Promise<void>;

/** Answers the client package's requests about files: upload, download, description, list and delete. */
export function fileService(files: Files, guard: FileGuard, lookup: Lookup, identify: Identify): Service {
  const upload = uploads(files, describe);

  async function list(url: URL, response: HttpResponse, mustBeAllowed: MustBeAllowed) {
    const folder = url.searchParams.get('prefix') ?? '';
    // The access rules check only this one folder. Without the slash at its end, "a/b" would also match "a/bc". Without
    // the delimiter, the list would include the files of all subfolders.
    if (!/^(.*\/)?$/.test(folder) || url.searchParams.get('delimiter') !== '/') {
      throw new Refusal('INVALID_ARGUMENT', 'Only the contents of a folder are listed.');
    }
    // The rules see the folder without its last slash: `store/` is asked as `store`.
    await mustBeAllowed('list', folder.slice(0, -1), {});
    // A missing, zero or non-numeric `maxResults` becomes 1000.
    const wanted = Number(url.searchParams.get('maxResults')) || MAX_PAGE_SIZE;
    const listed = files.list(
      folder,
      url.searchParams.get('pageToken') ?? '',
      Math.min(wanted, MAX_PAGE_SIZE),
    );
    const items = listed.files.map((name) => ({ name, bucket: BUCKET }));
    sendJson(response, { prefixes: listed.folders, items, nextPageToken: listed.next });
  }

  async function store(url: URL, request: HttpRequest, response: HttpResponse, mustBeAllowed: MustBeAllowed) {
    const begun = url.searchParams.get('upload_id');
    // `proceed` needs no path or rules check from here, since `begin` was given both. That check
    // keeps using the sign-in of the request that began the upload.
    if (begun) return upload.proceed(request, response, begun);

    const path = checkedPath(url.searchParams.get('name') ?? '');
    // Looks the file up at each call, because an upload may take long. If someone else has stored
    // the same name meanwhile, the question changes from `create` to `update`.
    const mayStore: MayStore = async (file) => {
      const before = files.find(path);
      const after = { ...file, created: before?.created ?? Date.now(), updated: Date.now() };
      await mustBeAllowed(before ? 'update' : 'create', path, { before, after });
    };
    if (request.headers['x-goog-upload-protocol'] === 'multipart') {
      return upload.whole(request, response, path, mayStore);
    }
    return upload.begin(request, response, path, mayStore, (id) => `${ROOT}?upload_id=${id}`);
  }

  async function read(
    path: string,
    url: URL,
    request: HttpRequest,
    response: HttpResponse,
    mustBeAllowed: MustBeAllowed,
  ) {
    const file = files.find(path);
    const byToken = file !== undefined && url.searchParams.get('token') === file.token;
    // Asks before reporting a missing file, so that a sender without permission cannot find out
    // which names exist.
    if (!byToken) await mustBeAllowed('get', path, { before: file });
    if (!file) throw new Refusal('NOT_FOUND', 'There is no such file.');
    if (url.searchParams.get('alt') === 'media') return download(files, file, byToken, request, response);
    sendJson(response, describe(file));
  }

  async function remove(path: string, response: HttpResponse, mustBeAllowed: MustBeAllowed) {
    const file = files.find(path);
    await mustBeAllowed('delete', path, { before: file });
    if (!file) throw new Refusal('NOT_FOUND', 'There is no such file.');
    // The file may have been replaced while the rules were asked. The record is matched by path
    // and content, so the newer file stays.
    await files.delete(file);
    response.writeHead(204).end();
  }

  return async (request, response, url) => {
    const mustBeAllowed: MustBeAllowed = async (action, path, change) => {
      // The caller can be null, and the guard then decides what such a sender may do.
      const caller = await identify(tokenOf(request));
      if (guard(caller, action, path, change, lookup)) return;
      throw new Refusal('PERMISSION_DENIED', `The access rules do not allow this: ${action}.`);
    };

    if (url.pathname === ROOT) {
      if (request.method === 'GET') return list(url, response, mustBeAllowed);
      if (request.method === 'POST') return store(url, request, response, mustBeAllowed);
    } else if (url.pathname.startsWith(`${ROOT}/`)) {
      // Checks the name after decoding, since `a%2F%2Fb` shows its empty name only as `a//b`.
      const path = checkedPath(decode(url.pathname.slice(ROOT.length + 1)));
      if (request.method === 'GET') return read(path, url, request, response, mustBeAllowed);
      if (request.method === 'DELETE') return remove(path, response, mustBeAllowed);
    } else throw new Refusal('NOT_FOUND', 'There is no such bucket.');
    throw new Refusal('UNIMPLEMENTED', 'There is no such call for files.');
  };
}

/**
 * `generation` changes with each replacement, because `keep` makes `updated` at least 1 ms later
 * than before.
 */
function describe(file: StoredFile) {
  return {
    name: file.path,
    bucket: BUCKET,
    generation: String(file.updated),
    metageneration: '1',
    contentType: file.contentType,
    size: String(file.size),
    timeCreated: new Date(file.created).toISOString(),
    updated: new Date(file.updated).toISOString(),
    downloadTokens: file.token,
    metadata: file.metadata,
  };
}

/** The access rules split a path into names, and an empty name could bypass them. */
function checkedPath(path: string): string {
  // Splitting an empty path yields one empty name, so it is refused like `/a`, `a/` and `a//b`.
  // The limit counts bytes: 400 times "€" is 1200 and too long.
  const names = path.split('/');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: it rejects these characters.
  if (names.includes('') || /[\u0000-\u001f\u007f]/.test(path) || Buffer.byteLength(path) > 1024) {
    throw new Refusal('INVALID_ARGUMENT', 'This is not a name for a file.');
  }
  return path;
}

function decode(text: string): string {
  try {
    // Throws on broken escapes, such as the lone percent sign in `100%`. The sender then gets a
    // refusal instead of an internal error.
    return decodeURIComponent(text);
  } catch {
    throw new Refusal('INVALID_ARGUMENT', 'The address is damaged.');
  }
}
