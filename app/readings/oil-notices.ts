import { html } from 'lit-html';
import { element } from '../ground/page';
import { openStore, stay } from '../ground/state';
import { dateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { filledText, richText, spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { takeNoTapYet } from '../shell/stray-taps';
import { addOilChange, type OilNotice, readOilNotices } from './oil-notice-record';

/** The stay in a store during which somebody is being asked, or the notices are being read. */
let askedDuring: number | undefined;

/** Asks whether the oil of a fryer is changed now, as its last notice says, and registers the change on a yes. */
export async function checkOilWarnings() {
  const store = openStore();
  if (!store || askedDuring === stay) return;
  const mine = stay;
  askedDuring = mine;
  try {
    const notices = await readOilNotices(store);
    const [latest] = notices;
    if (!latest || mine !== stay) return;
    const answer = showCustomConfirm(
      questionAbout(latest),
      text('js_manutenzione_richiesta'),
      '🤔',
      spoken('Sì, cambiato', 'Yes, changed'),
      spoken('Non ora', 'Not now'),
    );
    // Whoever has just come into the store is about to tap something there.
    takeNoTapYet(element('sys-modal')!);
    if (!(await answer)) return;
    // The question may have stood there for hours, while a colleague has changed the oil: that happened once.
    const open = await readOilNotices(store);
    if (mine !== stay) return;
    // The fryer may have got another name meanwhile.
    const fryer = open.find(({ id }) => id === latest.id)?.macchinario ?? latest.macchinario;
    const answered = open.filter(({ macchinario }) => macchinario === fryer);
    if (answered.length) await registerOilChange(fryer, ...answered.map(({ id }) => id));
    else await showCustomAlert(alreadyChanged(latest), spoken('Già Registrato', 'Already Recorded'), 'ℹ️');
  } catch (error) {
    console.warn('Oil notices:', error);
  } finally {
    if (askedDuring === mine) askedDuring = undefined;
  }
}

const questionAbout = ({ macchinario, data_rilevazione, valore_tpm }: OilNotice) => html`
  ${richText('js_avviso_olio')} <strong>"${macchinario}"</strong> ${text('js_deve_essere_cambiato')}<br />
  ${text('js_tpm_rilevato_il')} ${dateText(data_rilevazione)}: ${valore_tpm ?? '--'}%.<br /><br />
  ${text('js_eseguire_cambio')}
`;

const alreadyChanged = ({ macchinario }: OilNotice) =>
  spoken(
    html`Il cambio olio di "${macchinario}" è già stato registrato.`,
    html`The oil change of "${macchinario}" has already been recorded.`,
  );

/** Registers that a fryer has fresh oil. One change answers all its notices. */
export async function registerOilChange(fryer: string, ...notices: string[]) {
  const store = openStore();
  if (!store) return;
  const failed = (error: Error) => showFailure(text('js_err_reg_cambio'), error);
  if (await save({ write: () => addOilChange(store, fryer, notices), failed }))
    await showCustomAlert(html`✅ ${filledText('js_cambio_reg_ok', [fryer])}`, text('js_successo'));
}
