import { prepare } from './prepare.mjs';

// Installs and builds what has changed, and then runs a command in this same process: the server (`npm start`), or the
// command that the first argument names (`npm run password`, `role`, `backup`, `restore`).

const [command = 'main'] = process.argv.slice(2);
prepare();
await import(`../dist/server/${command}.js`);
