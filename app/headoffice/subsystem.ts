import { html } from 'lit-html';
import { groupFigures, loadSaMcsDashboard } from '../cleaning/group-figures';
import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';

/** What the head office sees of all stores: the control room and the reports. */
export const headOffice = {
  screens: [
    {
      mode: 'parco',
      heading: ['tab_liveglobale', '🌐 LiveGlobale'],
      content: html`${groupFigures} ${STILL_TO_COME}`,
      opened: loadSaMcsDashboard,
    },
    { mode: 'report', heading: ['tab_report', '🖨️ Report PDF'] },
  ],
} satisfies Subsystem;
