import { copyFile, open, rename } from 'node:fs/promises';

// What not even a power cut takes back.

/** How the name of a file ends that is not whole yet. */
export const PART = '.part';

/** Copies a file so that the copy is whole, or not there at all. */
export async function copyDurably(from: string, to: string): Promise<void> {
  const part = to + PART;
  await copyFile(from, part);
  await sync(part, 'r+');
  await rename(part, to);
}

/** Makes the names in a folder durable, where the operating system and the disk know of such a thing. */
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
