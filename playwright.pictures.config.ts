import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';

/** Takes the pictures of the README again: `npm run pictures`. */
export default defineConfig({
  ...journeys,
  testMatch: 'pictures/readme.ts',
  globalSetup: './tests/installation.ts',
  workers: 2,
  projects: undefined,
});
