import { whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { save } from '../shell/saving';

/**
 * Saves what dialogs have asked for, and says so until it is done. No button on the page shows it: on a slow network
 * somebody would enter the same refill again, and it would count twice.
 */
export const saveAsked = (saving: Pick<Parameters<typeof save>[0], 'write' | 'failed'>) =>
  whileBusy(save(saving), text('js_mcs_reg_in_corso'), text('js_salvataggio'));
