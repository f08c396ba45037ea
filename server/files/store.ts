import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Database } from '../database';
import { PARTIAL_SUFFIX, syncFolder } from '../durable';
import type { FileRecord } from './model';

export interface StoredFile extends FileRecord {
  /** Name of the content on the disk. The server makes it up, so that no client's path reaches the disk. */
  content: string;
  /** With this token in its URL, a file opens without an account, since an `<img>` cannot sign in. */
  token: string;
}

export type Described = Pick<FileRecord, 'path' | 'size' | 'contentType' | 'metadata'>;

/** Throws if the sender may not store the file. */
export type MayStore = (file: Described) => Promise<void>;

/** Uploaded content. It only becomes a file when `keep` is called. */
export interface Incoming {
  write(chunk: Uint8Array, position: number): Promise<void>;
  /**
   * Stores the file if `mayStore` still allows it: another user may have stored one with the same name meanwhile. Can
   * be called again after a failure, such as a full disk.
   */
  keep(as: Described, mayStore: MayStore): Promise<StoredFile>;
  drop(): Promise<void>;
}

export interface Listed {
  folders: string[];
  files: string[];
  /** Where to continue the list. Missing if the list is complete. */
  next?: string;
}

export type Files = ReturnType<typeof openFiles>;

/** Folder of the uploaded contents, in the data folder and in backups. */
export const FILES_FOLDER = 'files';
/** Matches the names of the files in `FILES_FOLDER`. During an upload, they end in ".part". */
export const STORED_FILE_NAME = /^[\da-f]{32}(\.part)?$/;

const LAST_CHARACTER = '\u{10ffff}';

/**
 * Stores the content of files in a folder, and their records in the database. Content without a record does not count
 * as a file.
 */
export function openFiles(database: Database, contents: string) {
  mkdirSync(contents, { recursive: true });
  const byPath = database.prepare<[string], StoredFile & { metadata: string }>(
    'SELECT * FROM files WHERE path = ?',
  );
  const nextPath = database
    .prepare<[string, string], string>('SELECT path FROM files WHERE path > ? AND path < ? ORDER BY path')
    .pluck();
  const record = database.prepare(`
    INSERT OR REPLACE INTO files (path, content, token, size, contentType, metadata, created, updated)
    VALUES (@path, @content, @token, @size, @contentType, @metadata, @created, @updated)`);
  const forget = database.prepare('DELETE FROM files WHERE path = ? AND content = ?');

  cleanUpContents();

  /**
   * Deletes interrupted uploads. Files that the database does not know are kept in another folder, since a newer backup
   * may list them.
   */
  function cleanUpContents() {
    const known = new Set(database.prepare('SELECT content FROM files').pluck().all());
    const aside = `${contents}-without-record`;
    mkdirSync(aside, { recursive: true });
    for (const content of readdirSync(aside))
      if (known.has(content)) renameSync(join(aside, content), join(contents, content));
    for (const content of readdirSync(contents)) {
      if (content.endsWith(PARTIAL_SUFFIX)) rmSync(join(contents, content), { force: true });
      else if (!known.has(content)) renameSync(join(contents, content), join(aside, content));
    }
    const unknown = readdirSync(aside).length;
    if (unknown > 0) console.info(`Files that the database does not know, kept in ${aside}: ${unknown}`);
  }

  const removeContent = (content: string) => rm(join(contents, content), { force: true });

  function find(path: string): StoredFile | undefined {
    const row = byPath.get(path);
    return row && { ...row, metadata: JSON.parse(row.metadata) };
  }

  return {
    find,

    open: (file: StoredFile): Promise<FileHandle> => open(join(contents, file.content)),

    async receive(): Promise<Incoming> {
      const content = randomBytes(16).toString('hex');
      const whole = join(contents, content);
      const part = whole + PARTIAL_SUFFIX;
      const file = await open(part, 'wx', 0o600);
      return {
        async write(chunk, position) {
          for (let done = 0; done < chunk.length; ) {
            done += (await file.write(chunk, done, chunk.length - done, position + done)).bytesWritten;
          }
        },
        /** Saves the content first, then its record, and only then confirms the upload. */
        async keep(as, mayStore) {
          await file.sync();
          await rename(part, whole);
          let replaced: StoredFile | undefined;
          try {
            await syncFolder(contents);
            await mayStore(as);
            replaced = find(as.path);
            const now = Date.now();
            record.run({
              ...as,
              content,
              token: randomBytes(16).toString('hex'),
              metadata: JSON.stringify(as.metadata),
              created: replaced?.created ?? now,
              updated: Math.max(now, (replaced?.updated ?? 0) + 1),
            });
          } catch (error) {
            await rename(whole, part);
            throw error;
          }
          const kept = find(as.path)!;
          // The new file is stored, even if deleting the old one fails.
          await Promise.allSettled([file.close(), replaced && removeContent(replaced.content)]);
          return kept;
        },
        async drop() {
          await file.close();
          await rm(part, { force: true });
        },
      };
    },

    /** Deletes exactly this file, not a newer one that has replaced it meanwhile. */
    async delete(file: StoredFile): Promise<void> {
      forget.run(file.path, file.content);
      await removeContent(file.content);
    },

    /** Lists a folder's direct contents. `folder` is `''` or ends with a slash. */
    list(folder: string, after: string, limit: number): Listed {
      const listed: Listed = { folders: [], files: [] };
      let last = after > folder ? after : folder;
      for (let found = 0; ; found++) {
        const path = nextPath.get(last, folder + LAST_CHARACTER);
        if (path === undefined) return listed;
        if (found >= limit) return { ...listed, next: last };
        const end = path.indexOf('/', folder.length);
        if (end < 0) {
          listed.files.push(path);
          last = path;
        } else {
          const inner = path.slice(0, end + 1);
          listed.folders.push(inner);
          last = inner + LAST_CHARACTER;
        }
      }
    },
  };
}
