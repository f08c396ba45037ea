import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { takeTurn } from './one-at-a-time.mjs';

// Installs and builds what has changed since last time. It uses no packages, since it runs before they are installed.

// Old versions of Node.js know no `import.meta.dirname`, and must get as far as the message that they are too old.
export const home = fileURLToPath(new URL('..', import.meta.url));

const MIN_NODE_VERSION = [20, 19];

/** A change in any of these files and folders needs a new build. */
const SOURCES = [
  'app',
  'server',
  'package-lock.json',
  'package.json',
  'setup/version.mjs',
  'tsconfig.json',
  'vite.config.ts',
  'vite.server.config.ts',
];

/**
 * Installs and builds what has changed. If installing fails, it calls `installCompiler`, and tries again if that
 * returns `true`.
 */
export async function prepare(installCompiler = async () => false) {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < MIN_NODE_VERSION[0] || (major === MIN_NODE_VERSION[0] && minor < MIN_NODE_VERSION[1])) {
    stop(
      `This needs Node.js ${MIN_NODE_VERSION.join('.')} or newer; this machine runs ${process.versions.node}.`,
    );
  }
  await install(installCompiler);
  await build();
}

async function install(installCompiler) {
  await onlyIfChanged('node_modules/.installed', ['package-lock.json', 'package.json'], async () => {
    console.log('Installing the packages. The first time this takes a few minutes...');
    // Without `--include=dev`, npm would leave out the packages that build the pages if NODE_ENV is "production", as on
    // many servers.
    const isInstalled = () => npm('ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error');
    if (!(await isInstalled()) && !((await installCompiler()) && (await isInstalled()))) {
      stop(
        'The packages could not be installed; the reason stands above. It takes a network, and python3, make\n' +
          'and g++ where the database has to be compiled.',
      );
    }
  });
}

async function build() {
  await onlyIfChanged('dist/.built', SOURCES, async () => {
    console.log('Building the application...');
    if (!(await npm('run', 'build', '--silent')))
      stop('The application could not be built. The reason stands above.');
  });
}

/** Runs a step, unless its result is up to date with these files and with this version of Node.js. */
async function onlyIfChanged(stamp, sources, step) {
  if (!detectChange(stamp, sources)) return;
  const endTurn = await takeTurn(join(home, '.preparing'));
  // The command before this one may have done the step.
  const markDone = detectChange(stamp, sources);
  if (markDone) {
    await step();
    markDone();
  }
  endTurn();
}

/**
 * Returns undefined if nothing has changed since the step was last done. Otherwise returns a function that marks the
 * step as done.
 * @type {(stamp: string, sources: string[]) => (() => void) | undefined}
 */
export function detectChange(stamp, sources) {
  const file = join(home, stamp);
  const present = fingerprint(sources);
  if (existsSync(file) && readFileSync(file, 'utf8') === present) return undefined;
  return () => writeFileSync(file, present);
}

function fingerprint(sources) {
  const hash = createHash('sha256').update(process.versions.modules);
  const add = (path) => {
    if (!existsSync(join(home, path))) return;
    if (statSync(join(home, path)).isDirectory()) {
      for (const name of readdirSync(join(home, path)).sort()) add(`${path}/${name}`);
    } else {
      hash.update(`${path}\n`).update(readFileSync(join(home, path)));
    }
  };
  for (const source of sources) add(source);
  return hash.digest('hex');
}

/** Runs npm, and returns whether it succeeded. */
export async function npm(...call) {
  const own = process.env.npm_execpath;
  const [program, first] = own ? [process.execPath, [own]] : ['npm', []];
  const child = start(program, ...first, ...call);
  // After Ctrl+C, npm would go on for minutes, and then delete all packages, also those that the next start installs.
  const kill = () => child.kill('SIGKILL');
  process.on('exit', kill);
  const succeeded = await isDone(child);
  process.off('exit', kill);
  return succeeded;
}

/** Runs a program, and returns whether it succeeded. */
export const run = (program, ...call) => isDone(start(program, ...call));

const start = (program, ...call) => spawn(program, call, { cwd: home, stdio: 'inherit' });

const isDone = (child) =>
  new Promise((done) => {
    child.on('error', () => done(false));
    child.on('exit', (status) => done(status === 0));
  });

export function stop(reason) {
  console.error(`\n${reason}`);
  process.exit(1);
}
