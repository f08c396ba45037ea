import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Database } from '../database';
import { PART, syncFolder } from '../durable';
import type { FileRecord } from './model';

export interface StoredFile extends FileRecord {
  /** The name of the content on the disk, which the server makes up: no path of a client reaches the disk. */
  content: string;
  /** Whoever has this token may read the file, as an `<img>` does, which cannot sign in. */
  token: string;
}

export type Described = Pick<FileRecord, 'path' | 'size' | 'contentType' | 'metadata'>;

/** Refuses a file that the sender may not store. */
export type MayStore = (file: Described) => Promise<void>;

/** Content on its way in. It is no file before it is kept. */
export interface Incoming {
  write(piece: Uint8Array, position: number): Promise<void>;
  /**
   * Makes a file of it, if `mayStore` still agrees: meanwhile somebody else may have stored one under its name. When this
   * fails, as on a full disk, it can be tried again, or dropped.
   */
  keep(as: Described, mayStore: MayStore): Promise<StoredFile>;
  drop(): Promise<void>;
}

export interface Listed {
  folders: string[];
  files: string[];
  /** Where the next page goes on, unless this was the last. */
  next?: string;
}

export type Files = ReturnType<typeof openFiles>;

/** Where the contents lie in the data folder, and in a backup. */
export const FILES_FOLDER = 'files';
/** How they are called there, also while they are being written. */
export const NAME_OF_CONTENT = /^[\da-f]{32}(\.part)?$/;

const LAST_SIGN = '\u{10ffff}';

/** The files: their contents in a folder, and a record of each in the database, without which it does not exist. */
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

  putInOrder();

  /**
   * Removes what a crash has left of uploads that never ended. A whole file without a record is put aside: it may be
   * evidence that is newer than a restored backup, and comes back by itself together with the database that knows it.
   */
  function putInOrder() {
    const known = new Set(database.prepare('SELECT content FROM files').pluck().all());
    const aside = `${contents}-without-record`;
    mkdirSync(aside, { recursive: true });
    for (const content of readdirSync(aside))
      if (known.has(content)) renameSync(join(aside, content), join(contents, content));
    for (const content of readdirSync(contents)) {
      if (content.endsWith(PART)) rmSync(join(contents, content), { force: true });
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
      const part = whole + PART;
      const file = await open(part, 'wx', 0o600);
      return {
        async write(piece, position) {
          for (let done = 0; done < piece.length; ) {
            done += (await file.write(piece, done, piece.length - done, position + done)).bytesWritten;
          }
        },
        /** The content is on the disk before its record is, and the record before anybody hears of it. */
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
          // The file is there now, whatever happens to the one before it.
          await Promise.allSettled([file.close(), replaced && removeContent(replaced.content)]);
          return kept;
        },
        async drop() {
          await file.close();
          await rm(part, { force: true });
        },
      };
    },

    /** Leaves a file alone that has taken the place of this one in the meantime. */
    async delete(file: StoredFile): Promise<void> {
      forget.run(file.path, file.content);
      await removeContent(file.content);
    },

    /** What lies directly in a folder (`''` or a path with a slash at its end). */
    list(folder: string, after: string, limit: number): Listed {
      const listed: Listed = { folders: [], files: [] };
      let last = after > folder ? after : folder;
      for (let found = 0; ; found++) {
        const path = nextPath.get(last, folder + LAST_SIGN);
        if (path === undefined) return listed;
        if (found >= limit) return { ...listed, next: last };
        const end = path.indexOf('/', folder.length);
        if (end < 0) {
          listed.files.push(path);
          last = path;
        } else {
          const inner = path.slice(0, end + 1);
          listed.folders.push(inner);
          last = inner + LAST_SIGN;
        }
      }
    },
  };
}
