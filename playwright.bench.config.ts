import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';

/** Measurements: one after the other, since they would slow each other down. */
export default defineConfig({
  ...journeys,
  testMatch: '*.bench.ts',
  globalSetup: './tests/installation.ts',
  fullyParallel: false,
  workers: 1,
  projects: undefined,
  timeout: 300_000,
});
