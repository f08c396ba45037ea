import { cpSync, existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';

const DIST = join(import.meta.dirname, '../../dist');
const FOLDER = join(DIST, 'cloud-tests');

/** The built server beside the test page, where it has the real pages otherwise. */
export const SERVER = join(FOLDER, 'server/main.js');

export default async function buildPage() {
  if (!existsSync(join(DIST, 'server/main.js'))) throw new Error('Build the system first: npm run build');
  rmSync(FOLDER, { recursive: true, force: true });
  cpSync(join(DIST, 'server'), join(FOLDER, 'server'), { recursive: true });
  await build({
    configFile: false,
    logLevel: 'warn',
    root: join(import.meta.dirname, 'page'),
    build: { outDir: join(FOLDER, 'app'), emptyOutDir: true, target: 'es2022', chunkSizeWarningLimit: 2000 },
  });
}
