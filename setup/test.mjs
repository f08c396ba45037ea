import { existsSync } from 'node:fs';
import { npm, prepare, run, stop } from './prepare.mjs';
import { findBrowser, findProgram } from './programs.mjs';

// `npm test`: sets everything up if needed, then runs the checks, the unit tests and the journeys in a real browser.

/** The emoji font, where Debian's package puts it. */
const EMOJI_FONT = '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf';

await prepare(installCompiler);
if (!findBrowser()) await installBrowser();
if (findProgram('apt-get') && !existsSync(EMOJI_FONT)) await installEmojiFont();

/** A failed journey is retried once. If it passes then, it is listed at the end: the machine was probably too busy. */
const steps = {
  'types and lint': ['check'],
  'unit tests': ['unit'],
  journeys: ['journeys', '--', '--retries=1'],
};
const failed = [];
for (const [title, script] of Object.entries(steps)) {
  console.log(`\n--- ${title} ---`);
  if (!(await npm('run', '--silent', ...script))) failed.push(title);
}
console.log(`\nSteps: ${Object.keys(steps).length - failed.length} passed, ${failed.length} failed`);
if (failed.length) stop(`Failed: ${failed.join(', ')}.`);

async function installCompiler() {
  const missing = ['python3', 'make', 'g++'].filter((program) => !findProgram(program));
  if (!missing.length) return false;
  console.log('Installing what compiles the database...');
  return install(...missing);
}

async function installBrowser() {
  console.log('Installing the browser for the tests...');
  if ((await install('chromium-headless-shell')) || (await install('chromium'))) return;
  if (await npm('exec', '--', 'playwright', 'install', '--only-shell', 'chromium')) return;
  stop(
    'The tests need Chromium. Install it, or name the one that is there: CHROMIUM=/path/to/chromium npm test',
  );
}

/** Without an emoji font the tests pass, but pictures show boxes in place of emojis. */
async function installEmojiFont() {
  console.log('Installing the signs that the pages draw...');
  if (!(await install('fonts-noto-color-emoji')))
    console.warn('The pages will show boxes in place of some signs.');
}

async function install(...programs) {
  if (!findProgram('apt-get')) return false;
  const apt = process.getuid() === 0 ? ['apt-get'] : ['sudo', '-n', 'apt-get'];
  await run(...apt, 'update', '-qq');
  return run(...apt, 'install', '-y', '-qq', ...programs);
}
