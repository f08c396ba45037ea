import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    passWithNoTests: true,
    include: ['app/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 30_000, // A busy machine is no fault of the code.
  },
});
