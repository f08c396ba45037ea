import { readFileSync } from 'node:fs';

const { version } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));

/**
 * The version of the pages from `package.json`, as users know it: 18.1.1 becomes 18.01.01. Set in the environment
 * before a build, it reaches the pages as `import.meta.env.VITE_VERSION`.
 */
process.env.VITE_VERSION = version.replace(/\d+/g, (/** @type {string} */ part) => part.padStart(2, '0'));
