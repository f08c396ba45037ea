import { copyFile, open, rename } from 'node:fs/promises';

// File operations whose result survives a power cut. After creating a file, also call `syncFolder`.

/** Suffix of files that are not complete yet. */
export const PARTIAL_SUFFIX = '.part';

/** Copies a file so that the copy is complete or does not exist. */
export async function copyDurably(from: string, to: string): Promise<void> {
  const part = to + PARTIAL_SUFFIX;
  await copyFile(from, part);
  await sync(part, 'r+');
  await rename(part, to);
}

/** Makes new file names in a folder durable, if the operating system and the disk support it. */
export async function syncFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  await sync(folder, 'r').catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EINVAL' && error.code !== 'ENOTSUP') throw error;
  });
}

export async function sync(path: string, flags: string): Promise<void> {
  const file = await open(path, flags);
  await file.sync().finally(() => file.close());
}
