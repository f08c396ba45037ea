import type { Subsystem } from '../frame/subsystem';
import { logAction } from '../stores/audit-record';
import { showAuditLogs } from './audit-log';
import { setBroadcastMessage, triggerGlobalRefresh } from './broadcasting';
import { executeStoreCloning } from './cloning';
import { showGlobalAnalytics } from './group-figures';
import { activateGhostMode, showExitGhostButton } from './impersonation';
import { openTechPanel } from './panel';
import { executeStorageCleanup } from './photo-cleanup';
import { executeCSVExport } from './register-export';
import { wipeLocaleData } from './reset';
import { runGarbageCollector } from './retention';
import { saveSystemSettings, saveTechApkUpdate, saveTechPwaVersion } from './service-control';
import { runInjectionKit } from './starter-kits';
import { openTrashPanel, restoreMacchinario } from './trash';

/** The console of the technician, who maintains the whole system. */
export const techconsole = {
  operations: {
    openTechPanel,
  },
  outside: {
    activateGhostMode,
    executeCSVExport,
    executeStorageCleanup,
    executeStoreCloning,
    logAction,
    openTrashPanel,
    restoreMacchinario,
    runGarbageCollector,
    runInjectionKit,
    saveSystemSettings,
    saveTechApkUpdate,
    saveTechPwaVersion,
    setBroadcastMessage,
    showAuditLogs,
    showGlobalAnalytics,
    showExitGhostButton,
    triggerGlobalRefresh,
    wipeLocaleData,
  },
} satisfies Subsystem;
