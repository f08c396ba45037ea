import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { passWithNoTests: true, include: ['app/**/*.test.ts', 'server/**/*.test.ts'] },
});
