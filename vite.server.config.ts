import { defineConfig } from 'vite';

/** The server: one file that runs on plain Node.js, its packages beside it in node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist/server',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: { input: { main: 'server/main.ts' } },
  },
});
