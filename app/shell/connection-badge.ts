import { onAuthStateChanged } from 'firebase/auth';
import { auth } from '../ground/cloud';
import { hide, show } from '../ground/page';
import { processOfflinePhotoQueue, sendLeftPhotos } from './offline-photos';

/** How long a connection that has just come back may settle before photos are put on it. */
const SETTLING = 3000;

/** Says when the network is lost, and sends the waiting photos when it is back. */
export function watchConnection() {
  addEventListener('offline', () => {
    show('offline-badge');
    console.info('📵 Nessuna connessione! Modalità Offline attivata. Le foto andranno in coda.');
  });
  addEventListener('online', () => {
    hide('offline-badge');
    console.info('🌐 Connessione ripristinata.');
    setTimeout(processOfflinePhotoQueue, SETTLING);
  });

  // Photos of an earlier visit would wait for ever on a device that never loses its network again.
  const stop = onAuthStateChanged(auth, (account) => {
    if (!account) return;
    setTimeout(sendLeftPhotos, SETTLING);
    stop();
  });
}
