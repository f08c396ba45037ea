import type { Caller } from '../caller';
import type { Lookup } from '../documents/model';

/** What is known of a file. Its path is the name that the pages gave it, not a place on the disk. */
export interface FileRecord {
  path: string;
  size: number;
  contentType: string;
  /** What the page noted with it. */
  metadata: Record<string, string>;
  /** Epoch milliseconds. */
  created: number;
  updated: number;
}

export type FileAction = 'get' | 'list' | 'create' | 'update' | 'delete';

/**
 * The access rules of the files: may this caller do this? `before` is the file as it lies there, `after` as it would
 * be. For a list the path is that of the folder.
 */
export type FileGuard = (
  caller: Caller | null,
  action: FileAction,
  path: string,
  files: { before?: FileRecord; after?: FileRecord },
  lookup: Lookup,
) => boolean;
