import { defineConfig } from 'vite';

/** The server and its commands. They run on plain Node.js, with their packages in node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist/server',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: {
      input: {
        main: 'server/main.ts',
        'database-check': 'server/database-check.ts',
        'photo-worker': 'server/thermometer/photo-worker.ts',
        password: 'server/commands/password.ts',
        role: 'server/commands/role.ts',
        backup: 'server/commands/backup.ts',
        restore: 'server/commands/restore.ts',
      },
    },
  },
});
