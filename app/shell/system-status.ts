import { auth } from '../ground/cloud';
import { followAlways, followServer } from '../ground/listeners';
import { isTechnicianAtWork } from './impersonation';
import { registerNativePush } from './push';
import { systemControl } from './system-control-record';
import { clearNotices, removeCurtain, showBanner, showCurtain, showLockScreen } from './system-screens';
import { checkNativeAppUpdates, runExpectedVersion } from './versions';

/** The last known status of the whole service, such as `locked`, and the technician's message about it. */
export let systemStatus = 'active';
export let systemAdminMessage = '';

/** Listens to the mode of the service, and to the version that pages must run, even before the sign-in. */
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

/**
 * Shows the mode of the service, such as "locked". The technician gets a page of their own. Others see a banner or a
 * lock screen, unless the mode is "active".
 */
export function handleSystemStatus(status: string, message: string) {
  clearNotices();
  const words = message.trim() || systemAdminMessage.trim();
  if (isTechnicianAtWork()) {
    showCurtain(status, words);
    return;
  }
  removeCurtain();
  // Before the sign-in, the technician needs a way past the lock screen.
  showSystemAlert(status, words, !auth.currentUser);
}

export function showSystemAlert(status: string, message: string, allowTechLogin = false) {
  if (status === 'locked') showLockScreen(message.trim(), allowTechLogin);
  if (status === 'warning') showBanner(message.trim());
}
