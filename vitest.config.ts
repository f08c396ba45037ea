import { defineConfig } from 'vitest/config';
import './setup/version.mjs';
import { writtenSelections } from './server/documents/queries/written-selections.ts';

export default defineConfig({
  plugins: [writtenSelections],
  test: {
    passWithNoTests: true,
    include: ['app/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 30_000, // A busy machine is no fault of the code.
  },
});
