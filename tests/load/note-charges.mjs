import { subscribe } from 'node:diagnostics_channel';
import { appendFileSync } from 'node:fs';

// Loaded into a server, this module logs the document reads that a cloud project would charge for.

subscribe('zelu.documents-read', (charge) => {
  appendFileSync(process.env.CHARGES, `${JSON.stringify(charge)}\n`);
});
