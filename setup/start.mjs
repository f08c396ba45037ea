import { prepare } from './prepare.mjs';

// Installs and builds what has changed. Then starts the server (`npm start`), or another command (`npm run backup`).

const [command = 'main'] = process.argv.slice(2);
await prepare();
await import(`../dist/server/${command}.js`);
