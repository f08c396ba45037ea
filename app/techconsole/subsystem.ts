import type { Subsystem } from '../frame/subsystem';
import { setBroadcastMessage, triggerGlobalRefresh } from './broadcasting';
import { activateGhostMode, showExitGhostButton } from './impersonation';
import { openTechPanel } from './panel';
import { saveSystemSettings, saveTechApkUpdate, saveTechPwaVersion } from './service-control';

/** The platform technician's console. */
export const techconsole = {
  operations: {
    openTechPanel,
  },
  outside: {
    activateGhostMode,
    saveSystemSettings,
    saveTechApkUpdate,
    saveTechPwaVersion,
    setBroadcastMessage,
    showExitGhostButton,
    triggerGlobalRefresh,
  },
} satisfies Subsystem;
