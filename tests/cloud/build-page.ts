/*
 * Fills a folder of its own with the built server, the rules and a test page, so that the server
 * can run there as it does in the project. If no source has changed, it leaves the existing folder
 * alone.
 */
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';
import { detectChange } from '../../setup/prepare.mjs';

const PROJECT = join(import.meta.dirname, '../..');
const FOLDER = join(PROJECT, 'dist/cloud-tests');

/** The built server, which serves the test page instead of the real pages. */
export const SERVER = join(FOLDER, 'dist/server/main.js');

const SOURCES = [
  'dist/server',
  'tests/cloud',
  'package-lock.json',
  'firestore.rules',
  'firestore.indexes.json',
  'storage.rules',
];

export default async function buildPage() {
  if (!existsSync(join(PROJECT, 'dist/server/main.js')))
    throw new Error('Build the system first: npm run build');
  const done = detectChange('dist/cloud-tests/.made', SOURCES);
  if (!done) return;
  // Files that are no longer among the sources would otherwise remain. The `.made` path lies in
  // this folder too.
  rmSync(FOLDER, { recursive: true, force: true });
  cpSync(join(PROJECT, 'dist/server'), join(FOLDER, 'dist/server'), { recursive: true });
  // `firestore.rules` isn't copied here, because the next statement writes it with a rule added.
  for (const name of ['firestore.indexes.json', 'storage.rules'])
    cpSync(join(PROJECT, name), join(FOLDER, name));
  writeFileSync(
    join(FOLDER, 'firestore.rules'),
    withGroupRule(readFileSync(join(PROJECT, 'firestore.rules'), 'utf8')),
  );
  await build({
    configFile: false,
    logLevel: 'warn',
    root: join(import.meta.dirname, 'page'),
    build: {
      outDir: join(FOLDER, 'dist/app'),
      emptyOutDir: true,
      target: 'es2022',
      chunkSizeWarningLimit: 2000,
    },
  });
  // Comes last, so that a copy or build that throws never gets this far.
  done();
}

/** Adds a rule that lets managers query `letture` in all stores. Only the tests need it. */
const withGroupRule = (rules: string) =>
  rules.replace(
    'match /databases/{database}/documents {',
    '$& match /{above=**}/letture/{record} { allow read: if isCapo(); }',
  );
