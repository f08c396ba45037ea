import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';
import type { Fixtures } from './tests/fixture';

/** All journeys as on a real cloud project, except those about our own server. */
export default defineConfig<Fixtures>({
  ...journeys,
  // The first pattern is matched with a file's whole path, and must not match folders above the project.
  testIgnore: [/[\\/]tests[\\/](cloud|load)[\\/][^\\/]+$/, 'installation.spec.ts'],
  globalSetup: './tests/installation.ts',
  projects: undefined,
  use: { ...journeys.use, inCloud: true },
});
