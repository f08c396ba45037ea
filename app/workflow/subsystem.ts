import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';

/** The day of a store: its phases, their checks, and the home screen that shows how it goes. */
export const workflow = {
  screens: [
    { mode: 'dashboard', heading: ['tab_dashboard', '🏠 Dashboard'] },
    { mode: 'workflow', heading: [null, 'Procedura'] },
  ],
  registerViews: [
    {
      id: 'checklist',
      tab: { id: 'btn-reg-check', icon: '✅', name: 'reg_tab_checklist' },
      content: STILL_TO_COME,
      ofPeriod: true,
      load() {},
    },
  ],
} satisfies Subsystem;
