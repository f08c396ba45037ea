import { getApp } from 'firebase/app';
import type { Messaging } from 'firebase/messaging';
import { auth, settings } from '../ground/cloud';
import { pause } from '../ground/timeouts';
import { pushBridge } from './android';
import { addPushDevice, savePushRefusal } from './role-record';

/**
 * The web push service; `null` until `requestPushNotificationPermission` has loaded it. With our own server, it is
 * never loaded.
 */
export let messaging: Messaging | null = null;

/**
 * Registers this browser for the push messages of an account. Errors are only logged, since the rest of the application
 * works without push messages.
 */
export async function requestPushNotificationPermission(email: string) {
  try {
    if (settings.own || !settings.VAPID_KEY) return;
    const client = await import('firebase/messaging');
    if (!(await client.isSupported())) return;
    messaging ??= client.getMessaging(getApp());

    if ((await Notification.requestPermission()) !== 'granted') {
      console.info("🔔 L'utente ha negato il permesso per le notifiche.");
      await savePushRefusal(email);
      return;
    }
    const token = await client.getToken(messaging, {
      vapidKey: settings.VAPID_KEY,
      // The page's service worker shows the push notifications. It may still be starting, so wait for it.
      serviceWorkerRegistration: await navigator.serviceWorker.ready,
    });
    if (!token) {
      console.info('🔔 Nessun token di registrazione disponibile.');
      return;
    }
    await addPushDevice(email, token, 'notificationsEnabled');
    console.info('🔔 Token salvato.');
  } catch (error) {
    console.warn('🔔 Errore durante la richiesta di permesso notifiche:', error);
  }
}

let listening = false;

/**
 * Registers the Android device for push messages. After each registration, the Android app reports the device's token
 * again.
 */
export async function registerNativePush() {
  const push = pushBridge();
  if (!push) return;
  try {
    const known = await push.permission();
    if (known !== 'granted' && (await push.askPermission()) !== 'granted') {
      console.info("⚠️ Permesso notifiche negato dall'utente sul tablet.");
      return;
    }
    if (!listening) {
      listening = true;
      push.listen({
        registered: storeNativeToken,
        failed: (error) => console.warn(`❌ Errore registrazione Push: ${JSON.stringify(error)}`),
        received: (notification) => console.info('🔔 Notifica ricevuta:', notification),
        tapped: (notification) => console.info('🔔 Notifica aperta:', notification),
      });
    }
    await push.register();
    console.info('✅ Sistema Notifiche Native inizializzato con successo!');
  } catch (error) {
    console.warn('Errore inizializzazione notifiche: ', error);
  }
}

/** Stores the device's token for the signed-in user. The token may arrive before the sign-in has finished, so wait. */
async function storeNativeToken(token: string) {
  await Promise.all([pause(1500), auth.authStateReady()]);
  const email = auth.currentUser?.email;
  if (!email) return;
  try {
    await addPushDevice(email, token, 'nativeNotificationsEnabled');
    console.info('🔔 Token nativo salvato per', email);
  } catch (error) {
    console.warn('❌ Errore salvataggio token nativo:', error);
  }
}
