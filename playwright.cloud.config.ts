import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';
import type { Fixtures } from './tests/fixture';

/** All journeys as on a real cloud project, except those about our own server. */
export default defineConfig<Fixtures>({
  ...journeys,
  // Matched with the whole path of a file: folders above the project may have any name.
  testIgnore: [/[\\/]tests[\\/](cloud|load)[\\/][^\\/]+$/, 'installation.spec.ts'],
  globalSetup: './tests/installation.ts',
  projects: undefined,
  use: { ...journeys.use, inCloud: true },
});
