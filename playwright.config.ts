import { defineConfig } from '@playwright/test';
import { findBrowser } from './setup/programs.mjs';
import type { Fixtures } from './tests/fixture';

/**
 * Features of Chromium that the tests switch off. The `WebUIOmnibox...` features can open hidden pages in each browser
 * context, which slows the tests down. The others are copied from the test runner's own list, which this one replaces.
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
    // Without this limit, a click on a missing button would wait until the test times out.
    actionTimeout: 20_000,
    launchOptions: {
      executablePath: findBrowser(),
      args: ['--no-sandbox', `--disable-features=${DISABLED_FEATURES}`],
    },
  },
});
