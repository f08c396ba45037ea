import { prepare } from './prepare.mjs';

// `npm start` sets everything up where needed and runs the server in this very process. The other commands
// (`npm run password`, `backup`, `restore`) begin in the same way and are named by the first argument.

const [command = 'main'] = process.argv.slice(2);
prepare();
await import(`../dist/server/${command}.js`);
