import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { db } from './cloud';

const WELL = 3000;
const LOST = 500;

/**
 * Watches our own server and reconnects the database as soon as it is back: left alone, the package waits up to
 * half a minute between its attempts. A real cloud project needs none of this.
 */
export function watchServer() {
  let known: string | null = null;
  let lost = false;

  const look = async () => {
    const id = await fetch('/health', { cache: 'no-store', signal: AbortSignal.timeout(WELL) })
      .then((answer) => (answer.ok ? answer.text() : null))
      .catch(() => null);
    if (id && (lost || (known && id !== known))) {
      await disableNetwork(db);
      await enableNetwork(db);
    }
    lost = !id;
    known = id ?? known;
    setTimeout(look, lost ? LOST : WELL);
  };
  look();
}
