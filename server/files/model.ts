import type { Caller } from '../caller';
import type { Lookup } from '../documents/model';

/** Description of a file. Its path is the name that the pages gave it, not a place on the disk. */
export interface FileRecord {
  path: string;
  size: number;
  contentType: string;
  /** Custom fields that the page has set, such as the sender's `uid`. */
  metadata: Record<string, string>;
  /** When the file was first stored, and when it was last changed, in epoch ms. */
  created: number;
  updated: number;
}

export type FileAction = 'get' | 'list' | 'create' | 'update' | 'delete';

/**
 * Whether the access rules allow an action. `before` is the stored file, and `after` is the file that the action would
 * leave. For a list, `path` is the folder.
 */
export type FileGuard = (
  caller: Caller | null,
  action: FileAction,
  path: string,
  files: { before?: FileRecord; after?: FileRecord },
  lookup: Lookup,
) => boolean;
