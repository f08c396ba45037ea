import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';
import type { Fixtures } from './tests/fixture';

/** Runs the journeys on a simulated cloud project, except those about our own server. */
export default defineConfig<Fixtures>({
  ...journeys,
  // Ignores the files directly in tests/cloud and tests/load. The pattern is matched with absolute paths, so it must
  // not match all files if the project itself lies in such a folder.
  testIgnore: [/[\\/]tests[\\/](cloud|load)[\\/][^\\/]+$/, 'installation.spec.ts'],
  globalSetup: './tests/installation.ts',
  projects: undefined,
  use: { ...journeys.use, inCloud: true },
});
