import { defineConfig } from '@playwright/test';
import { findBrowser } from './setup/programs.mjs';
import type { Fixtures } from './tests/fixture';

/**
 * Even without a screen, a browser draws its address bar, which opens two pages per context: more work than a whole
 * journey. The other features are from the test runner's own list, since a browser only obeys the last such list.
 */
const DISABLED_FEATURES = [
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

// The journeys write times as the pages show them: in the company's time zone.
process.env.TZ = 'Europe/Rome';

export default defineConfig<Fixtures>({
  testDir: 'tests',
  outputDir: 'dist/test-results',
  globalSetup: ['./tests/installation.ts', './tests/cloud/build-page.ts'],
  fullyParallel: true,
  workers: '50%',
  timeout: 120_000, // A busy machine must not fail a test.
  expect: { timeout: 20_000 },
  reporter: 'list',
  projects: [{ name: 'our server' }, { name: 'cloud project', grep: /@cloud/, use: { inCloud: true } }],
  use: {
    // If a button is missing, the test ends early enough to report what else went wrong.
    actionTimeout: 20_000,
    launchOptions: {
      executablePath: findBrowser(),
      args: ['--no-sandbox', `--disable-features=${DISABLED_FEATURES}`],
    },
  },
});
