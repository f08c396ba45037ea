import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { build, defineConfig, type Plugin } from 'vite';
import './setup/version.mjs';

const PAGES = 'dist/app';
/**
 * Folder of the source maps. They show developers which source line caused an error on a user's device. Devices do not
 * load them.
 */
const SOURCE_MAPS = 'dist/source-maps';
const RELEASES = 'dist/releases.json';

/**
 * Leaves out a package that would make the main file a tenth larger. The database client needs it only for regular
 * expressions in pipeline queries, which the application does not use.
 */
const UNUSED_PACKAGES = { re2js: 'data:text/javascript,export const RE2JS = null' };

/** Builds the pages from app/ into dist/app. */
export default defineConfig({
  root: 'app',
  resolve: { alias: UNUSED_PACKAGES },
  // Import JSON files as one value: a module that exports each of their texts would be about 60 % larger.
  json: { namedExports: false },
  build: {
    outDir: `../${PAGES}`,
    emptyOutDir: false,
    sourcemap: 'hidden',
    target: 'es2022',
    // By default, Vite warns if a file is larger than 500 kB, as the main file is. `npm run bench` shows how much a
    // page loads at its start.
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: ['app/index.html'],
      // The PDF writer needs these packages only to print HTML or SVG, which the application does not do.
      external: ['html2canvas', 'canvg', 'dompurify'],
    },
  },
  plugins: [lazyParts(), release()],
});

/** Replaces Vite's helper for `import()` with `ground/lazy-loading.ts`, which gets a list of all files to load. */
function lazyParts(): Plugin {
  return {
    name: 'parts',
    enforce: 'pre',
    config: () => ({
      build: {
        modulePreload: {
          resolveDependencies: (file, others, { hostType }) =>
            hostType === 'js' ? [...new Set([file, ...others])] : others,
        },
      },
    }),
    resolveId: (name) =>
      name === '\0vite/preload-helper.js' ? resolve('app/ground/lazy-loading.ts') : undefined,
  };
}

/**
 * Turns the built pages into a release. It keeps the files of the previous one, which open pages may still request, and
 * writes the service worker with the list of files that a device has to cache.
 */
function release(): Plugin {
  let files: string[] = [];
  return {
    name: 'release',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      /** Tells `first-screen.js` the name of the main file, so that the browser can download it early. */
      handler(page, { bundle }) {
        const application = Object.values(bundle!).find(({ name }) => name === 'application')!;
        return page.replace('src="/first-screen.js"', `$& data-next="/${application.fileName}"`);
      },
    },
    writeBundle(_, bundle) {
      files = [...Object.keys(bundle).filter(isSent), ...readdirSync('app/public')].sort();
    },
    async closeBundle() {
      const all = [...files, ...(await buildGuestPage())].sort();
      const kept = [...all, ...previousRelease(all), 'sw.js'];
      await buildWorker(files);
      putSourceMapsAside(kept);
      removeFilesExcept(kept);
    },
  };
}

const isSent = (file: string) => !file.endsWith('.map');

/** Moves the source maps out of the pages' folder. Keeps those of the previous release, which may still be in use. */
function putSourceMapsAside(kept: string[]) {
  mkdirSync(SOURCE_MAPS, { recursive: true });
  for (const file of readdirSync(PAGES, { recursive: true, encoding: 'utf8' }))
    if (!isSent(file)) renameSync(`${PAGES}/${file}`, `${SOURCE_MAPS}/${basename(file)}`);
  const wanted = kept.map((file) => `${basename(file)}.map`);
  for (const map of readdirSync(SOURCE_MAPS)) if (!wanted.includes(map)) rmSync(`${SOURCE_MAPS}/${map}`);
}

/** Returns the files of the previous release. A build with the same file names does not count as a new release. */
function previousRelease(files: string[]): string[] {
  const [newest = [], before = []]: string[][] = existsSync(RELEASES)
    ? JSON.parse(readFileSync(RELEASES, 'utf8'))
    : [];
  const last = newest.join() === files.join() ? before : newest;
  writeFileSync(RELEASES, JSON.stringify([files, last]));
  return last;
}

function removeFilesExcept(wanted: string[]) {
  for (const entry of readdirSync(PAGES, { recursive: true, withFileTypes: true })) {
    const path = `${entry.parentPath}/${entry.name}`;
    if (entry.isFile() && !wanted.includes(path.slice(PAGES.length + 1))) rmSync(path);
  }
}

/**
 * Builds the guests' page separately, so that guests' phones load nothing that only staff need, and the service worker
 * does not cache it.
 */
async function buildGuestPage(): Promise<string[]> {
  const built = await build({
    configFile: false,
    root: 'app',
    resolve: { alias: UNUSED_PACKAGES },
    publicDir: false,
    logLevel: 'warn',
    plugins: [lazyParts()],
    build: {
      outDir: `../${PAGES}`,
      emptyOutDir: false,
      sourcemap: 'hidden',
      target: 'es2022',
      chunkSizeWarningLimit: 600,
      rolldownOptions: { input: 'app/menu_digitale.html' },
    },
  });
  return [built]
    .flat()
    .flatMap((part) => ('output' in part ? part.output.map(({ fileName }) => fileName) : []))
    .filter(isSent);
}

async function buildWorker(files: string[]) {
  const content = createHash('sha256');
  for (const file of files) content.update(file).update(readFileSync(`${PAGES}/${file}`));
  const list = {
    name: `haccp-v${content.digest('hex').slice(0, 12)}`,
    files: ['/', ...files.map((file) => encodeURI(`/${file}`))],
  };
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    define: { RELEASE: JSON.stringify(list) },
    build: {
      outDir: PAGES,
      emptyOutDir: false,
      sourcemap: 'hidden',
      target: 'es2022',
      rolldownOptions: { input: 'app/sw.ts', output: { format: 'iife', entryFileNames: 'sw.js' } },
    },
  });
}
