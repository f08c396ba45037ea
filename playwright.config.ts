import { defineConfig } from '@playwright/test';
import { findBrowser } from './setup/programs.mjs';
import type { Fixtures } from './tests/fixture';

/**
 * A browser without a screen still draws its window, whose address bar starts two pages for itself with each context:
 * more work than all that a journey does. The other features are those of the test runner's own list that count here,
 * since a browser obeys the last such list alone.
 */
const SWITCHED_OFF = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'AimEnabled',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
];

// The hours that a journey names are those of its pages, which are at home with the company.
process.env.TZ = 'Europe/Rome';

export default defineConfig<Fixtures>({
  testDir: 'tests',
  outputDir: 'dist/test-results',
  globalSetup: ['./tests/installation.ts', './tests/cloud/build-page.ts'],
  fullyParallel: true,
  workers: '50%',
  timeout: 120_000, // A busy machine is no fault of the pages.
  expect: { timeout: 20_000 },
  reporter: 'list',
  projects: [{ name: 'our server' }, { name: 'cloud project', grep: /@cloud/, use: { inCloud: true } }],
  use: {
    // A button that never comes ends the test while there is time to say what else went wrong.
    actionTimeout: 20_000,
    launchOptions: {
      executablePath: findBrowser(),
      args: ['--no-sandbox', `--disable-features=${SWITCHED_OFF}`],
    },
  },
});
