import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';

/** The cleaning plan and the laboratory's swabs. */
export const cleaning = {
  screens: [
    { mode: 'pulizie', heading: ['tab_pulizie', '🧹 Pulizie'] },
    { mode: 'tamponi', heading: ['tab_tamponi', '🔬 Tamponi & Analisi'] },
  ],
  registerViews: [
    {
      id: 'pulizie',
      tab: { id: 'btn-reg-pulizie', icon: '🧹', name: 'reg_tab_pulizie' },
      content: STILL_TO_COME,
      ofPeriod: false,
      load() {},
    },
  ],
} satisfies Subsystem;
