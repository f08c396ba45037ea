import { html } from 'lit-html';
import { typedBulk, typedNumber } from '../ground/numbers';
import { isUnknown, Unreadable } from '../ground/stored';
import { showCustomAlert, showCustomPrompt, showFailure, showNumberPrompt } from '../shell/dialogs';
import { filledText, richText, text } from '../shell/dictionary';
import { tellMistyped } from '../shell/mistyped';
import { gasStore, LOCAL_GAS_STOCK } from './gas-store';
import { readGauge, refillTank } from './line-record';
import { saveFromDialog } from './save-from-dialog';
import { capacityOf, levelOf, roomIn } from './stock';

/** The typed kilograms as a whole number, or `NaN`. */
const kilograms = (typed: string) => Math.trunc(typedBulk(typed) ?? Number.NaN);

/** Says that the typed number is invalid. An ambiguous one, such as "1.250", gets its own explanation. */
const showInvalid = (typed: string) =>
  typedNumber(typed) !== null && typedBulk(typed) === null
    ? tellMistyped(typed)
    : showCustomAlert(text('js_gas_err_num_valido'), text('js_errore'));

/** Records a supplier's refill of a tank. */
export async function rifornimentoBulk(tank: string) {
  const store = gasStore.value;
  const entry = LOCAL_GAS_STOCK.value[tank];
  if (!store || !entry) return;
  const room = roomIn(entry);
  if (isUnknown(room)) return showFailure('', new Unreadable());
  const lot = await showCustomPrompt(
    text('js_gas_prmpt_lotto_forn'),
    text('js_gas_es_lotto'),
    `${text('js_gas_rifornimento_tit')} ${tank}`,
  );
  if (!lot) return;
  const typed = await showNumberPrompt(
    richText('js_gas_prmpt_kg_caricati', { fill: room }),
    `Max ${room}`,
    text('js_gas_quantita_kg'),
  );
  if (!typed) return;
  let kg = kilograms(typed);
  if (!(kg > 0)) return showInvalid(typed);
  if (kg > room) {
    await showCustomAlert(richText('js_gas_err_capienza', { max: capacityOf(entry) }), text('js_attenzione'));
    kg = room;
  }
  const saved = await saveFromDialog({
    write: async () => {
      kg = await refillTank(store.name, tank, lot, kg);
    },
  });
  if (saved)
    await showCustomAlert(html`${filledText('js_gas_rif_ok', { kg })}`, text('js_operazione_completata'));
}

/** Records a reading of a tank's gauge. */
export async function scaricaBulk(tank: string) {
  const store = gasStore.value;
  const entry = LOCAL_GAS_STOCK.value[tank];
  if (!store || !entry) return;
  const question = richText('js_gas_prmpt_lettura', {
    curr: isUnknown(levelOf(entry)) ? '?' : levelOf(entry),
  });
  const typed = await showNumberPrompt(question, text('js_gas_es_80'), text('js_gas_lettura_mano'));
  if (!typed) return;
  const shown = kilograms(typed);
  if (!(shown >= 0)) return showInvalid(typed);
  if (await saveFromDialog({ write: () => readGauge(store.name, tank, shown) }))
    await showCustomAlert(text('js_gas_liv_aggiornato'), text('js_gas_agg_lettura'));
}
