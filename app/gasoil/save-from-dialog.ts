import { whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { save } from '../shell/saving';

/**
 * Saves the input of a dialog, and shows a message meanwhile, since no button shows the progress. Otherwise, on a slow
 * network, the user would enter the same refill twice.
 */
export const saveFromDialog = (saving: Pick<Parameters<typeof save>[0], 'write' | 'failed'>) =>
  whileBusy(save(saving), text('js_mcs_reg_in_corso'), text('js_salvataggio'));
