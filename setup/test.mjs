import { npm, prepare, run, stop } from './prepare.mjs';
import { findBrowser, findProgram } from './programs.mjs';

// `npm test`: sets everything up where needed, then runs all tests, the journeys in a real browser included.

prepare();
if (!findBrowser()) installChromium();

const steps = { 'types and lint': 'check', 'unit tests': 'unit', journeys: 'journeys' };
const failed = Object.keys(steps).filter((title) => {
  console.log(`\n--- ${title} ---`);
  return !npm('run', steps[title], '--silent');
});
console.log(`\nSteps: ${Object.keys(steps).length - failed.length} passed, ${failed.length} failed`);
if (failed.length) stop(`Failed: ${failed.join(', ')}.`);

function installChromium() {
  if (findProgram('apt-get')) {
    const apt = process.getuid() === 0 ? ['apt-get'] : ['sudo', '-n', 'apt-get'];
    console.log('Installing the browser for the tests...');
    run(...apt, 'update', '-qq');
    const install = (browser) => run(...apt, 'install', '-y', '-qq', browser, 'fonts-noto-color-emoji');
    if (install('chromium-headless-shell') || install('chromium')) return;
  }
  stop(
    'The tests need Chromium. Install it, or name the one that is there: CHROMIUM=/path/to/chromium npm test',
  );
}
