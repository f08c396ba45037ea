import { doc, Timestamp, updateDoc, type WriteBatch, writeBatch } from 'firebase/firestore';
import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { readAllKnown } from '../ground/reading';
import { select } from '../ground/selection';
import { openStore } from '../ground/state';
import { isSaved, MOST_TOGETHER } from '../ground/writing';
import { addToRegister, type TemperatureRecord } from '../register/register-record';
import { dateText, legalDateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { filledText, richText, text } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import { readingsOf } from './reading-record';

/** Says that the oil of a fryer should be changed soon. */
interface OilNotice {
  tipo: 'CAMBIO_OLIO';
  /** The fryer. */
  macchinario: string;
  valore_tpm: number;
  data_rilevazione: Timestamp;
  risolto: boolean;
  data_risoluzione?: Timestamp;
}

const noticesOf = (store: string) => storeCollection<OilNotice>(store, 'avvisi_pendenti');

/** Raises a notice together with the reading that gave the reason. */
export const raiseOilNotice = (
  batch: WriteBatch,
  store: string,
  { fryer, share, moment }: { fryer: string; share: number; moment: Date },
) =>
  batch.set(doc(noticesOf(store)), {
    tipo: 'CAMBIO_OLIO',
    macchinario: fryer,
    valore_tpm: share,
    data_rilevazione: Timestamp.fromDate(moment),
    risolto: false,
  });

/** Settles all notices of a fryer whose oil is fresh. */
export async function settleOilNotices(store: string, fryer: string) {
  const notices = (await readAllKnown(openNotices(store, fryer))).docs;
  await Promise.all(notices.map(({ ref }) => updateDoc(ref, { risolto: true })));
}

const openNotices = (store: string, fryer: string) =>
  select({
    from: noticesOf(store),
    where: [
      ['macchinario', '==', fryer],
      ['risolto', '==', false],
    ],
  });

let asking = false;

/** Asks whether the oil of a fryer is changed now, as its last notice says, and registers the change on a yes. */
export async function checkOilWarnings() {
  const store = openStore();
  if (!store || asking) return;
  asking = true;
  try {
    const notice = await latestNotice(store);
    if (!notice || openStore() !== store) return;
    const isChanged = await showCustomConfirm(questionAbout(notice), text('js_manutenzione_richiesta'));
    if (isChanged && openStore() === store) await registerOilChange(notice.macchinario);
  } catch (error) {
    console.warn('Oil notices:', error);
  } finally {
    asking = false;
  }
}

async function latestNotice(store: string): Promise<OilNotice | undefined> {
  const open = select({
    from: noticesOf(store),
    where: [
      ['risolto', '==', false],
      ['tipo', '==', 'CAMBIO_OLIO'],
    ],
  });
  const notices = (await readAllKnown(open)).docs.map((found) => found.data());
  return notices.sort((one, other) => other.data_rilevazione.toMillis() - one.data_rilevazione.toMillis())[0];
}

const questionAbout = ({ macchinario, data_rilevazione, valore_tpm }: OilNotice) => html`
  ${richText('js_avviso_olio')} <strong>"${macchinario}"</strong> ${text('js_deve_essere_cambiato')}<br />
  ${text('js_tpm_rilevato_il')} ${dateText(data_rilevazione)}: ${valore_tpm}%.<br /><br />
  ${text('js_eseguire_cambio')}
`;

/** Records that a fryer has fresh oil. One change answers all notices that wait for it. */
export async function registerOilChange(fryer: string) {
  const store = openStore();
  const user = auth.currentUser;
  if (!store || !user) return;
  const moment = new Date();
  const batch = writeBatch(db);
  batch.set(doc(readingsOf(store)), {
    uid: user.uid,
    email: user.email ?? '',
    macchinario: fryer,
    temperatura: 0,
    stato: `✅ ${text('js_cambio_effettuato')}`,
    azione_correttiva: text('js_sost_programmata'),
    note: text('js_cambio_req_sis'),
    timestamp: Timestamp.fromDate(moment),
    data_stringa: legalDateText(moment),
  });
  addToRegister<TemperatureRecord>(batch, {
    type: 'temperature',
    locale: store,
    timestamp: moment.getTime(),
    esito: text('js_cambio_olio_esito'),
    macchinario: fryer,
    valore: 0,
    azione: text('js_sost_programmata'),
  });
  const settled = { risolto: true, data_risoluzione: Timestamp.fromDate(moment) };
  const notices = (await readAllKnown(openNotices(store, fryer))).docs.map(({ ref }) => ref);
  for (const notice of notices.splice(0, MOST_TOGETHER - 2)) batch.update(notice, settled);

  const saved = await isSaved(batch.commit(), (error) => showFailure(text('js_err_reg_cambio'), error));
  if (saved)
    for (const notice of notices)
      updateDoc(notice, settled).catch((error) => console.warn('Oil notices:', error));
  if (saved) await showCustomAlert(html`✅ ${filledText('js_cambio_reg_ok', [fryer])}`, text('js_successo'));
}
