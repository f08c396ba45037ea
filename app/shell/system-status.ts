import { auth } from '../ground/cloud';
import { followAlways, followServer } from '../ground/listeners';
import { isTechnicianAtWork } from './impersonation';
import { registerNativePush } from './push';
import { systemControl } from './system-control-record';
import { clearNotices, removeCurtain, showBanner, showCurtain, showLockScreen } from './system-screens';
import { checkNativeAppUpdates, runExpectedVersion } from './versions';

/** The service mode last heard of and its message. */
export let systemStatus = 'active';
export let systemAdminMessage = '';

/** Follows, from before anybody signs in, how the service runs and which version it expects. */
export function initSystemControl() {
  followAlways(
    systemControl(),
    (snapshot) => {
      const control = snapshot.data();
      if (!control) return;
      systemStatus = control.status || 'active';
      systemAdminMessage = control.adminMessage || '';
      handleSystemStatus(systemStatus, systemAdminMessage);
      checkNativeAppUpdates();
      registerNativePush();
    },
    (error) => console.info(`Service status: ${error.message}`),
  );
  followServer(systemControl(), (control) => runExpectedVersion(control.appVersion));
}

/** Shows a service mode the way it concerns whoever is here: the technician, a user, or nobody yet. */
export function handleSystemStatus(status: string, message: string) {
  clearNotices();
  const words = message.trim() || systemAdminMessage.trim();
  if (isTechnicianAtWork()) {
    showCurtain(status, words);
    return;
  }
  removeCurtain();
  // Locked out before signing in, the technician still needs a way to the sign-in card.
  showSystemAlert(status, words, !auth.currentUser);
}

export function showSystemAlert(status: string, message: string, allowTechLogin = false) {
  if (status === 'locked') showLockScreen(message.trim(), allowTechLogin);
  if (status === 'warning') showBanner(message.trim());
}
