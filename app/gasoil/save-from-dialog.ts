import { whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { save } from '../shell/saving';

/**
 * Shows a message while the input of a dialog is being saved. Otherwise, on a slow network, users might enter it twice.
 */
export const saveFromDialog = (saving: Pick<Parameters<typeof save>[0], 'write' | 'failed'>) =>
  whileBusy(save(saving), text('js_mcs_reg_in_corso'), text('js_salvataggio'));
