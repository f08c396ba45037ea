import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';

/** Measurements run one after the other, or they would slow each other down. */
export default defineConfig({
  ...journeys,
  testMatch: '*.bench.ts',
  globalSetup: './tests/installation.ts',
  fullyParallel: false,
  workers: 1,
  projects: undefined,
  timeout: 300_000,
});
