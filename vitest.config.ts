import { defineConfig } from 'vitest/config';
import './setup/version.mjs';
import { writtenSelections } from './server/documents/queries/written-selections.ts';

// The company's time zone, wherever the tests run.
process.env.TZ = 'Europe/Rome';

export default defineConfig({
  plugins: [writtenSelections],
  test: {
    passWithNoTests: true,
    include: ['app/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 120_000, // A busy machine must not fail a test.
  },
});
