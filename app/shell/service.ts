import type { Subsystem } from '../frame/subsystem';
import { checkSystemConfig } from './broadcasts';
import { processOfflinePhotoQueue } from './offline-photos';
import { messaging, requestPushNotificationPermission } from './push';
import { disableCoveredElements } from './system-screens';
import {
  handleSystemStatus,
  initSystemControl,
  showSystemAlert,
  systemAdminMessage,
  systemStatus,
} from './system-status';
import { CURRENT_APP_VERSION, checkNativeAppUpdates, LOCAL_APK_VERSION } from './versions';

/**
 * The subsystem for the service as a whole: its mode, the required versions, broadcasts, push messages and queued
 * photos.
 */
export const service = {
  // The lock screen may have appeared before the rest of the page was drawn: disable what it covers.
  ready: disableCoveredElements,
  outside: {
    CURRENT_APP_VERSION,
    LOCAL_APK_VERSION,
    checkNativeAppUpdates,
    checkSystemConfig,
    handleSystemStatus,
    initSystemControl,
    processOfflinePhotoQueue,
    requestPushNotificationPermission,
    showSystemAlert,
    get messaging() {
      return messaging;
    },
    get systemStatus() {
      return systemStatus;
    },
    get systemAdminMessage() {
      return systemAdminMessage;
    },
  },
} satisfies Subsystem;
