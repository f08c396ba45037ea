import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { calendarDay } from '../shell/dates';
import { setSAPrintPreset } from './chosen';
import { loadGlobalPrintHistory, renderHistoryList, reportHistory, searchReportById } from './history';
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
        <div class="managed">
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
  outside: {
    initSuperadminPrintUI,
    setSAPrintPreset,
    checkSAFeatures,
    getLocalISODate: calendarDay,
    generateSuperadminReport,
    loadGlobalPrintHistory,
    searchReportById,
    renderHistoryList,
  },
} satisfies Subsystem;
