import { dragWithMouse } from '../frame/drag-rows';
import type { Subsystem } from '../frame/subsystem';
import { saveGlobalPrintLog } from './print-log-record';
import { registerScreen } from './register-screen';
import {
  applyCorrectFilter,
  CURRENT_REG_TAB,
  keepDaysCurrent,
  openRegister,
  setLocalRegPreset,
  switchRegistroView,
} from './views';

/** The register screen, for one store or for all stores. Other subsystems add its views. */
export const register = {
  screens: [
    {
      mode: 'registro',
      heading: ['reg_titolo_archivio', 'Archivio & Registri'],
      content: registerScreen,
      opened: openRegister,
    },
  ],
  outside: {
    saveGlobalPrintLog,
    switchRegistroView,
    setLocalRegPreset,
    applyCorrectFilter,
    get CURRENT_REG_TAB() {
      return CURRENT_REG_TAB;
    },
  },
  ready() {
    setLocalRegPreset('settimana');
    keepDaysCurrent();
    dragWithMouse('local-reg-tabs-container');
  },
} satisfies Subsystem;
