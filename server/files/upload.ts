import { randomBytes } from 'node:crypto';
import type { HttpRequest, HttpResponse } from '../http';
import { chunksOf, readJson, sendJson } from '../http';
import { Refusal } from '../refusal';
import { readMultipart } from './multipart';
import type { Described, Files, Incoming, MayStore, StoredFile } from './store';

const MAX_FILE_SIZE = 256 * 1024 * 1024;
const MAX_DESCRIPTION_SIZE = 16 * 1024;
const UPLOAD_TIMEOUT = 60 * 60_000;

/** An upload in several requests, which resumes after a lost connection. */
interface Upload {
  file: Described;
  mayStore: MayStore;
  incoming: Incoming;
  received: number;
  sender?: HttpRequest;
  result?: Promise<StoredFile>;
  forget: NodeJS.Timeout;
}

/**
 * Receives files from the client package, which sends each file whole or in chunks. The access rules are asked before
 * the first byte is stored, and again at the end.
 */
export function uploads(files: Files, shown: (file: StoredFile) => object) {
  const open = new Map<string, Upload>();

  async function whole(request: HttpRequest, response: HttpResponse, path: string, mayStore: MayStore) {
    const { description, size, content } = await readMultipart(request);
    const file = describe(path, size, parse(description));
    await mayStore(file);
    const incoming = await files.receive();
    let received = 0;
    let stored: StoredFile;
    try {
      for await (const chunk of content) {
        await incoming.write(chunk, received);
        received += chunk.length;
      }
      if (received !== size) throw new Refusal('INVALID_ARGUMENT', 'The upload ended too early.');
      stored = await incoming.keep(file, mayStore);
    } catch (error) {
      await incoming.drop();
      throw error;
    }
    sendJson(response, shown(stored));
  }

  async function begin(
    request: HttpRequest,
    response: HttpResponse,
    path: string,
    mayStore: MayStore,
    address: (id: string) => string,
  ) {
    const size = Number(request.headers['x-goog-upload-header-content-length']);
    const file = describe(path, size, await readJson(request, MAX_DESCRIPTION_SIZE));
    await mayStore(file);
    const id = randomBytes(16).toString('hex');
    const upload: Upload = {
      file,
      mayStore,
      incoming: await files.receive(),
      received: 0,
      forget: setTimeout(() => {
        open.delete(id);
        if (!upload.result) void upload.incoming.drop();
      }, UPLOAD_TIMEOUT).unref(),
    };
    open.set(id, upload);
    response.setHeader('X-Goog-Upload-URL', address(id));
    response.setHeader('X-Goog-Upload-Status', 'active');
    sendJson(response, {});
  }

  async function proceed(request: HttpRequest, response: HttpResponse, id: string) {
    const upload = open.get(id);
    if (!upload) throw new Refusal('NOT_FOUND', 'This upload is not known, or was given up long ago.');
    upload.forget.refresh();
    const commands = String(request.headers['x-goog-upload-command']).split(/, */);
    if (!upload.result && commands.includes('upload')) await receiveChunk(upload, request);
    if (!upload.result && commands.includes('finalize')) {
      if (upload.received !== upload.file.size)
        throw new Refusal('INVALID_ARGUMENT', 'The upload is incomplete.');
      upload.result = upload.incoming.keep(upload.file, upload.mayStore);
      upload.result.catch(() => {
        upload.result = undefined;
      });
    }
    const result = await upload.result;
    response.setHeader('X-Goog-Upload-Status', result ? 'final' : 'active');
    response.setHeader('X-Goog-Upload-Size-Received', upload.received);
    sendJson(response, result ? shown(result) : {});
  }

  return { whole, begin, proceed };
}

async function receiveChunk(upload: Upload, request: HttpRequest) {
  // A client that sends again has given up its earlier connection, even if the server has not noticed.
  upload.sender?.destroy();
  upload.sender = request;
  let position = Number(request.headers['x-goog-upload-offset']);
  if (!(position >= 0 && position <= upload.received)) {
    throw new Refusal('INVALID_ARGUMENT', 'The piece does not follow on what is here.');
  }
  try {
    for await (const chunk of chunksOf(request)) {
      if (position + chunk.length > upload.file.size)
        throw new Refusal('INVALID_ARGUMENT', 'Too much arrived.');
      await upload.incoming.write(chunk, position);
      position += chunk.length;
      upload.received = Math.max(upload.received, position);
    }
  } finally {
    if (upload.sender === request) upload.sender = undefined;
  }
}

function describe(path: string, size: number, description: Record<string, unknown>): Described {
  if (!Number.isSafeInteger(size) || size < 0) throw new Refusal('INVALID_ARGUMENT', 'The size is missing.');
  if (size > MAX_FILE_SIZE)
    throw new Refusal('INVALID_ARGUMENT', 'Files of more than 256 MB are not stored.');
  const { contentType, metadata } = description;
  return {
    path,
    size,
    contentType:
      /^[\w.+-]+\/[\w.+-]+/.exec(text(contentType))?.[0].toLowerCase() ?? 'application/octet-stream',
    metadata: Object.fromEntries(Object.entries(metadata ?? {}).map(([name, value]) => [name, text(value)])),
  };
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '');

function parse(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    throw new Refusal('INVALID_ARGUMENT', 'The description of the file is not JSON.');
  }
}
