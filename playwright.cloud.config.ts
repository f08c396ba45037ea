import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';
import type { Fixtures } from './tests/fixture';

/** Runs the journeys on a simulated cloud project, except those about our own server. */
export default defineConfig<Fixtures>({
  ...journeys,
  // The first pattern ignores the files in tests/cloud and tests/load. Paths are absolute, so it must not match a
  // folder above the project.
  testIgnore: [/[\\/]tests[\\/](cloud|load)[\\/][^\\/]+$/, 'installation.spec.ts'],
  globalSetup: './tests/installation.ts',
  projects: undefined,
  use: { ...journeys.use, inCloud: true },
});
