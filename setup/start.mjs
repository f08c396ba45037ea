import { prepare } from './prepare.mjs';

// `npm start` sets everything up if needed, and runs the server in this very process. The other commands (`npm run
// password`, `role`, `backup`, `restore`) start in the same way, named by the first argument.

const [command = 'main'] = process.argv.slice(2);
prepare();
await import(`../dist/server/${command}.js`);
