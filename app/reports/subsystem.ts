import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { keepDaily } from '../ground/page';
import { calendarDay } from '../shell/dates';
import { keepPeriodTrue, setSAPrintPreset } from './chosen';
import { loadGlobalPrintHistory, renderHistoryList, reportHistory, searchReportById } from './history';
import {
  checkMonthlyReportsBacklog,
  executeForcedMonthlyDownload,
  GLOBAL_REPORTS_STATUS,
  keepMonthsTrue,
  markReportAsDownloaded,
  refreshSuperadminWelcomeZone,
} from './monthly/archive';
import { goOnCounting } from './monthly/counters';
import { checkSAFeatures, initSuperadminPrintUI, reportPanel } from './panel';
import { generateSuperadminReport } from './run';
import './reports.css';

/** What the inspector reads: any period of the register on paper, and where each print comes from. */
export const reports = {
  screens: [
    {
      mode: 'report',
      heading: ['report_titolo', 'Archivio Report & Stampe'],
      content: html`
        <div class="managed report-centre">
          <div class="managed-form">${reportPanel()}</div>
          ${reportHistory}
        </div>
      `,
      opened() {
        initSuperadminPrintUI();
        loadGlobalPrintHistory();
      },
    },
  ],
  operations: { checkMonthlyReportsBacklog },
  ready() {
    goOnCounting();
    keepMonthsTrue();
    keepDaily('sa-print-panel', keepPeriodTrue);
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
