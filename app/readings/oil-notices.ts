import { html } from 'lit-html';
import { element } from '../ground/page';
import { openStore, stay } from '../ground/state';
import { dateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { filledText, richText, spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { pauseTaps } from '../shell/stray-taps';
import { addOilChange, type OilNotice, readOilNotices } from './oil-notice-record';

/**
 * While a question about an oil change is open: the user's visit (`stay`) in which it was asked. It prevents a second
 * question in the same store until the first one is done.
 */
let askedInStay: number | undefined;

/** Asks whether a fryer's oil was changed, and records the change after a yes. */
export async function checkOilWarnings() {
  const store = openStore();
  if (!store || askedInStay === stay) return;
  const mine = stay;
  askedInStay = mine;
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
    // The question opens without a tap. So ignore taps for a moment: they were meant for the screen below.
    pauseTaps(element('sys-modal')!);
    if (!(await answer)) return;
    // The question whether the oil was changed may have been open for hours. A colleague may have recorded the change
    // since, so read the oil notices again.
    const open = await readOilNotices(store);
    if (mine !== stay) return;
    // The fryer may have been renamed meanwhile.
    const fryer = open.find(({ id }) => id === latest.id)?.macchinario ?? latest.macchinario;
    const answered = open.filter(({ macchinario }) => macchinario === fryer);
    if (answered.length) await registerOilChange(fryer, ...answered.map(({ id }) => id));
    else await showCustomAlert(alreadyChanged(latest), spoken('Già Registrato', 'Already Recorded'), 'ℹ️');
  } catch (error) {
    console.warn('Oil notices:', error);
  } finally {
    if (askedInStay === mine) askedInStay = undefined;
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

/** Records an oil change of a fryer, and marks the given notices as done. */
export async function registerOilChange(fryer: string, ...notices: string[]) {
  const store = openStore();
  if (!store) return;
  const failed = (error: Error) => showFailure(text('js_err_reg_cambio'), error);
  if (await save({ write: () => addOilChange(store, fryer, notices), failed }))
    await showCustomAlert(html`✅ ${filledText('js_cambio_reg_ok', [fryer])}`, text('js_successo'));
}
