import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { build, defineConfig, type Plugin } from 'vite';
import './setup/version.mjs';

const PAGES = 'dist/app';
/** Beside the pages, where no device asks for them: with these a fault in the field leads to its line. */
const SOURCE_MAPS = 'dist/source-maps';
const RELEASES = 'dist/releases.json';

/** By this the database client would judge text patterns of its pipelines, which nothing here asks for: a tenth of all that a device loads. */
const UNUSED = { re2js: 'data:text/javascript,export const RE2JS = null' };

/** The pages: everything below app/ becomes dist/app. */
export default defineConfig({
  root: 'app',
  resolve: { alias: UNUSED },
  // A table of texts is one value, a third smaller than as a module that names each text.
  json: { namedExports: false },
  build: {
    outDir: `../${PAGES}`,
    emptyOutDir: false,
    sourcemap: 'hidden',
    target: 'es2022',
    // The database client alone is as large; `npm run bench` watches what the start loads.
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: ['app/index.html'],
      // The PDF writer would fetch these to print markup, which nothing here does.
      external: ['html2canvas', 'canvg', 'dompurify'],
    },
  },
  plugins: [parts(), release()],
});

/** Lets what is loaded later arrive by `ground/lazy-loading.ts`, which has to know all its files. */
function parts(): Plugin {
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
 * Makes a release of the built pages. It keeps the files of the release before, which pages that are still open
 * go on asking for, and writes the service worker with the list of what a device has to keep.
 */
function release(): Plugin {
  let files: string[] = [];
  return {
    name: 'release',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      /** Tells the first script what comes behind the sign-in card: who is still signed in needs nothing before it. */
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
      const kept = [...all, ...lastRelease(all), 'sw.js'];
      await buildWorker(files);
      putSourceMapsAside(kept);
      removeFilesExcept(kept);
    },
  };
}

const isSent = (file: string) => !file.endsWith('.map');

/** Those of the release before stay as long as its files: some devices still run it. */
function putSourceMapsAside(kept: string[]) {
  mkdirSync(SOURCE_MAPS, { recursive: true });
  for (const file of readdirSync(PAGES, { recursive: true, encoding: 'utf8' }))
    if (!isSent(file)) renameSync(`${PAGES}/${file}`, `${SOURCE_MAPS}/${basename(file)}`);
  const wanted = kept.map((file) => `${basename(file)}.map`);
  for (const map of readdirSync(SOURCE_MAPS)) if (!wanted.includes(map)) rmSync(`${SOURCE_MAPS}/${map}`);
}

/** The files of the release before this one. Building the same again makes no new release. */
function lastRelease(files: string[]): string[] {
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

/** By itself, so that a guest's phone loads nothing that only the staff need, and no staff device keeps it. */
async function buildGuestPage(): Promise<string[]> {
  const built = await build({
    configFile: false,
    root: 'app',
    resolve: { alias: UNUSED },
    publicDir: false,
    logLevel: 'warn',
    plugins: [parts()],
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
