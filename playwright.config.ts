import { defineConfig } from '@playwright/test';
import { findBrowser } from './setup/programs.mjs';

export default defineConfig({
  testDir: 'tests',
  outputDir: 'dist/test-results',
  globalSetup: ['./tests/installation.ts', './tests/cloud/build-page.ts'],
  fullyParallel: true,
  workers: '50%',
  timeout: 60_000,
  expect: { timeout: 20_000 },
  reporter: 'list',
  use: {
    // A button that never comes ends the test while there is time to say what else went wrong.
    actionTimeout: 20_000,
    launchOptions: { executablePath: findBrowser(), args: ['--no-sandbox'] },
  },
});
