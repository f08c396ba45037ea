import { defineConfig } from 'vite';

/** The pages: everything below app/ becomes dist/app. */
export default defineConfig({
  root: 'app',
  build: {
    outDir: '../dist/app',
    emptyOutDir: true,
    target: 'es2022',
    rolldownOptions: { input: ['app/index.html'] },
  },
});
