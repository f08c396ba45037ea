import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { db } from './database';

const WELL = 3000;
const LOST = 500;

/**
 * Watches our own server, and tells the database when it goes and when it is back. Left alone, the package waits ten
 * seconds for a lost server before it answers from the device, and up to half a minute before it tries again. A real
 * cloud project needs none of this.
 */
export function watchServer() {
  let known: string | undefined;
  let lost = false;

  const look = async () => {
    const id = await fetch('/health', { cache: 'no-store', signal: AbortSignal.timeout(WELL) })
      .then((answer) => (answer.ok ? answer.text() : undefined))
      .catch(() => undefined);
    // A server that was started again between two looks has forgotten the streams of this page.
    const broken = !id || (known !== undefined && id !== known);
    if (broken && !lost) await disableNetwork(db);
    if (id && (broken || lost)) await enableNetwork(db);
    lost = !id;
    known = id ?? known;
    setTimeout(look, lost ? LOST : WELL);
  };
  look();
}
