import { onAuthStateChanged } from 'firebase/auth';
import { auth } from '../ground/cloud';
import { processOfflinePhotoQueue, sendLeftPhotos } from './offline-photos';

/** How long a connection that has just come back may settle before photos are put on it. */
const SETTLING = 3000;

/** Says when the network is lost, and sends the waiting photos when it is back. */
export function watchConnection() {
  const badge = document.getElementById('offline-badge');

  addEventListener('offline', () => {
    badge?.classList.remove('hidden');
    console.info('📵 Nessuna connessione! Modalità Offline attivata. Le foto andranno in coda.');
  });
  addEventListener('online', () => {
    badge?.classList.add('hidden');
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
