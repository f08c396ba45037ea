import type { Subsystem } from '../frame/subsystem';

/** What the head office sees of all stores: the control room and the reports. */
export const headOffice = {
  screens: [
    { mode: 'parco', heading: ['tab_liveglobale', '🌐 LiveGlobale'] },
    { mode: 'report', heading: ['tab_report', '🖨️ Report PDF'] },
  ],
} satisfies Subsystem;
