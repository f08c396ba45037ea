import { defineConfig } from '@playwright/test';
import journeys from './playwright.config';

/**
 * Runs a few journeys in WebKit, the engine of iPads, iPhones and Safari. On a Mac they run in Safari, which only
 * serves one test at a time.
 */
export default defineConfig({
  ...journeys,
  testMatch: '*.webkit.ts',
  globalSetup: './tests/installation.ts',
  workers: 1,
  projects: undefined,
  timeout: 60_000,
  expect: { ...journeys.expect, toPass: { timeout: 20_000 } },
});
