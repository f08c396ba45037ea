import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { keepDaily } from '../ground/page';
import { calendarDay } from '../shell/dates';
import { refreshPeriod, setSAPrintPreset } from './chosen';
import { loadGlobalPrintHistory, renderHistoryList, reportHistory, searchReportById } from './history';
import {
  checkMonthlyReportsBacklog,
  executeForcedMonthlyDownload,
  GLOBAL_REPORTS_STATUS,
  keepMonthsCurrent,
  markReportAsDownloaded,
  refreshSuperadminWelcomeZone,
} from './monthly/archive';
import { keepCountersRunning } from './monthly/counters';
import { checkSAFeatures, initSuperadminPrintUI, reportPanel } from './panel';
import { generateSuperadminReport } from './run';
import './reports.css';

/** Reports for inspectors: prints any period of the register, and shows who created a printout. */
export const reports = {
  screens: [
    {
      mode: 'report',
      heading: ['report_titolo', 'Archivio Report & Stampe'],
      content: html`<div class="report-centre">${reportHistory} ${reportPanel()}</div>`,
      opened() {
        initSuperadminPrintUI();
        loadGlobalPrintHistory();
      },
    },
  ],
  operations: { checkMonthlyReportsBacklog },
  ready() {
    keepCountersRunning();
    keepMonthsCurrent();
    keepDaily('sa-print-panel', refreshPeriod);
  },
  outside: {
    initSuperadminPrintUI,
    setSAPrintPreset,
    checkSAFeatures,
    getLocalISODate: calendarDay,
    generateSuperadminReport,
    loadGlobalPrintHistory,
    searchReportById,
    renderHistoryList,
    refreshSuperadminWelcomeZone,
    markReportAsDownloaded,
    executeForcedMonthlyDownload,
    get GLOBAL_REPORTS_STATUS() {
      return GLOBAL_REPORTS_STATUS;
    },
  },
} satisfies Subsystem;
