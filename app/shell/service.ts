import type { Subsystem } from '../frame/subsystem';
import { checkSystemConfig } from './broadcasts';
import { processOfflinePhotoQueue } from './offline-photos';
import { messaging, requestPushNotificationPermission } from './push';
import { closeOffWhatIsCovered } from './system-screens';
import {
  handleSystemStatus,
  initSystemControl,
  showSystemAlert,
  systemAdminMessage,
  systemStatus,
} from './system-status';
import { CURRENT_APP_VERSION, checkNativeAppUpdates, LOCAL_APK_VERSION } from './versions';

/** How the page stands with the service behind it: its mode, its versions, its messages, what waits to be sent. */
export const service = {
  // The lock screen may have come before what it covers was drawn.
  ready: closeOffWhatIsCovered,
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
