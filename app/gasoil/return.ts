import { showCustomAlert, showCustomConfirm, showCustomPrompt, showFailure } from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { beginPrint } from '../shell/print';
import { type Return, returnEmpties } from './delivery-record';
import { gasStore, LOCAL_GAS_STOCK } from './gas-store';
import { returnReceipt } from './return-receipt';
import { saveFromDialog } from './save-from-dialog';
import { emptiesOf } from './stock';

/**
 * Returns all empty cylinders of a gas to a supplier. The receipt says for how many days the store had each of them, if
 * this is known.
 */
export async function resoGasVuoti(gas: string) {
  const store = gasStore.value;
  const empties = emptiesOf(LOCAL_GAS_STOCK.value[gas] ?? {});
  if (!store || !empties.length) return;
  const values = { qty: empties.length, tipo: gas };
  const supplier = await showCustomPrompt(
    richText('js_gas_prompt_forn_reso', values),
    text('js_gas_es_forn'),
    text('js_gas_reso_vuoti'),
  );
  if (!supplier) return;
  const question = richText('js_gas_conf_reso_msg', { ...values, fornitore: supplier });
  if (!(await showCustomConfirm(question, text('js_gas_conf_reso'), '🚚'))) return;

  const printer = beginPrint();
  let returned: Return | undefined;
  await saveFromDialog({
    write: async () => {
      returned = await returnEmpties(store.name, gas, supplier, empties);
    },
    failed: (error) => showFailure(text('js_gas_err_db'), error, text('js_errore')),
  });
  if (!returned) return printer.cancel();
  try {
    printer.print(await returnReceipt(store.name, returned));
  } catch (error) {
    console.warn(error);
    printer.cancel();
    await showCustomAlert(text('js_gas_err_gen_pdf'), text('sys_modal_avviso'), '⚠️');
  }
  await showCustomAlert(text('js_gas_reso_ok'), text('js_operazione_completata'));
}
