import { html } from 'lit-html';
import { typedBulk } from '../ground/numbers';
import { showCustomAlert, showCustomConfirm, showCustomPrompt, showNumberPrompt } from '../shell/dialogs';
import { filledText, richText, text } from '../shell/dictionary';
import { tellMistyped } from '../shell/mistyped';
import { cylinderText } from './cylinder-texts';
import { gasStore, LOCAL_GAS_STOCK } from './gas-store';
import { saveFromDialog } from './save-from-dialog';
import { capacityOf, checkIsBulk, type StockEntry } from './stock';
import { addGas, removeFull, removeGas } from './stock-record';

/** Asks for a new kind of cylinder, or a tank, and adds it to the stock. */
export async function openGasAnagraficaModal() {
  const store = gasStore.value;
  if (!store) return;
  const question = text(store.isServed ? 'js_gas_prompt_cisterna' : 'js_gas_prompt_formato');
  const name = await showCustomPrompt(question, text('js_gas_ph_formato'), text('js_gas_conf_anagrafica'));
  if (!name) return;
  const exists = () => showCustomAlert(text('js_gas_err_tipo_esiste'), text('js_attenzione'));
  if (Object.hasOwn(LOCAL_GAS_STOCK.value, name)) return exists();
  const entry = store.isServed || checkIsBulk(name) ? await newTank(name) : { pieni: [], vuoti: 0 };
  if (!entry) return;
  let isNew = true;
  const saved = await saveFromDialog({
    write: async () => {
      isNew = await addGas(store.name, name, entry);
    },
  });
  if (saved && !isNew) await exists();
}

async function newTank(name: string): Promise<StockEntry | undefined> {
  const question = richText('js_gas_prompt_max_kg', [name]);
  const typed = await showNumberPrompt(question, text('js_gas_es_200'), text('js_gas_capacita'));
  const most = typedBulk(typed ?? '');
  if (typed?.trim() && most === null) return void (await tellMistyped(typed));
  return { is_bulk: true, max_kg: capacityOf({ max_kg: most ?? 0 }), current_kg: 0 };
}

/** Removes a full cylinder entered by mistake. `position` is its place in the list. */
export async function removeGasLotManually(gas: string, position: number) {
  const store = gasStore.value;
  const cylinder = LOCAL_GAS_STOCK.value[gas]?.pieni?.[position];
  if (!store || !cylinder) return;
  const question = html`${text('js_gas_conf_rim_lot')}<br /><strong>${gas}, ${cylinderText(cylinder)}</strong>`;
  if (!(await showCustomConfirm(question, text('js_conferma_rimozione'), '⚠️'))) return;
  await saveFromDialog({ write: () => removeFull(store.name, gas, cylinder) });
}

/** Removes a gas and all its cylinders from the stock. The records of its deliveries and returns are kept. */
export async function removeGasGiacenzaType(gas: string) {
  const store = gasStore.value;
  if (!store) return;
  const question = richText('js_gas_conf_elim_tipo', { tipo: gas });
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione_tit'), '🗑️'))) return;
  if (!(await saveFromDialog({ write: () => removeGas(store.name, gas) }))) return;
  await showCustomAlert(
    html`✅ ${filledText('js_gas_tipo_eliminato', { tipo: gas })}`,
    text('js_operazione_completata'),
  );
}
