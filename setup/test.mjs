import { existsSync } from 'node:fs';
import { npm, prepare, run, stop } from './prepare.mjs';
import { findBrowser, findProgram } from './programs.mjs';

// `npm test`: sets everything up if needed, then runs the checks, the unit tests and the journeys in a real browser.

/** The emoji font, where Debian's package puts it. */
const EMOJI_FONT = '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf';

prepare(installCompiler);
if (!findBrowser()) installBrowser();
if (findProgram('apt-get') && !existsSync(EMOJI_FONT)) installEmojiFont();

/** A failed journey is retried once. If it passes then, it is listed at the end: the machine was probably too busy. */
const steps = {
  'types and lint': ['check'],
  'unit tests': ['unit'],
  journeys: ['journeys', '--', '--retries=1'],
};
const failed = Object.keys(steps).filter((title) => {
  console.log(`\n--- ${title} ---`);
  return !npm('run', '--silent', ...steps[title]);
});
console.log(`\nSteps: ${Object.keys(steps).length - failed.length} passed, ${failed.length} failed`);
if (failed.length) stop(`Failed: ${failed.join(', ')}.`);

function installCompiler() {
  const missing = ['python3', 'make', 'g++'].filter((program) => !findProgram(program));
  if (!missing.length) return false;
  console.log('Installing what compiles the database...');
  return install(...missing);
}

function installBrowser() {
  console.log('Installing the browser for the tests...');
  if (install('chromium-headless-shell') || install('chromium')) return;
  if (npm('exec', '--', 'playwright', 'install', '--only-shell', 'chromium')) return;
  stop(
    'The tests need Chromium. Install it, or name the one that is there: CHROMIUM=/path/to/chromium npm test',
  );
}

/** Without an emoji font the tests pass, but pictures show boxes in place of emojis. */
function installEmojiFont() {
  console.log('Installing the signs that the pages draw...');
  if (!install('fonts-noto-color-emoji')) console.warn('The pages will show boxes in place of some signs.');
}

function install(...programs) {
  if (!findProgram('apt-get')) return false;
  const apt = process.getuid() === 0 ? ['apt-get'] : ['sudo', '-n', 'apt-get'];
  run(...apt, 'update', '-qq');
  return run(...apt, 'install', '-y', '-qq', ...programs);
}
