import { doc } from 'firebase/firestore';
import { html } from 'lit-html';
import { setMode } from '../frame/screens';
import { auth } from '../ground/cloud';
import { field, isDisplayed } from '../ground/page';
import { openStore, stay } from '../ground/state';
import { isSaved } from '../ground/writing';
import { whileButtonWorks } from '../shell/busy-button';
import { showCustomAlert } from '../shell/dialogs';
import { WAITING_FOR_NETWORK } from '../shell/offline-photos';
import { inField, storePhoto } from '../shell/photo-storage';
import { fileOf } from '../shell/pictures';
import { chosenCorrection } from './corrections';
import { markMeasured, waitingPhase } from './hand-off';
import { judge } from './judgement';
import { chosenEquipment, chosenMachine } from './machine-choice';
import { settleOilNotices } from './oil-notice-record';
import { extractExtraRilevazioneData, measured, resetScan } from './reading-form';
import { readingsOf } from './reading-record';
import { taken } from './taken-photo';
import { type Reading, writeReading } from './written-reading';

/** Below this share of polar compounds the oil of a fryer is fresh. */
const FRESH_OIL = 10;

/** Saves the reading that the form holds, and leads back to the work that it belongs to. */
export async function handleSave() {
  // Whoever takes a photo and saves at once means to save it too.
  await taken.value.scaling.catch(() => {});
  const store = openStore();
  const user = auth.currentUser;
  if (!store) return refuse('Nessun locale selezionato!', 'Errore');
  if (!user) return refuse('Utente non connesso.', 'Errore');

  const equipment = chosenEquipment();
  const { value, chlorine, ph } = measured();
  const judgement = equipment && judge(equipment, measured());
  if (!equipment || value === null || !judgement)
    return equipment?.type === 'spa'
      ? refuse('Inserisci Temperatura, Cloro e pH.', 'Dati Mancanti')
      : refuse('Dati incompleti.', 'Attenzione', 'res-temp-input');

  const action = chosenCorrection();
  if (!judgement.compliant && !action)
    return refuse("⚠️ È richiesta un'Azione Correttiva.", 'Attenzione', 'res-correction');
  const extra = extractExtraRilevazioneData(equipment.type);
  if (extra.prodotto_lavorato?.trim() === '')
    return refuse(
      'Inserisci il Prodotto Lavorato (Es. Lasagna, Gelato...).',
      'Dati Mancanti',
      'res-termico-prodotto',
    );

  const ofPool = equipment.type === 'spa' ? { chlorine, ph } : { chlorine: null, ph: null };
  const note = field('res-note').value;
  const seen = { ...taken.value };
  const machine = chosenMachine();
  const reading = { store, user, machine, equipment, value, judgement, action, note, extra, seen, ...ofPool };
  await whileButtonWorks('btn-save-haccp', 'Salvataggio...', () => save(reading).catch(failed(reading)));
}

/** Says what is missing, and leads to the field where it goes. */
async function refuse(message: string, title: string, missing?: string) {
  await showCustomAlert(html`${message}`, title);
  if (missing) field(missing).focus();
}

/** A refusal may come when somebody has long gone on, so it names the reading. */
const failed =
  ({ machine, value }: Reading) =>
  ({ message }: Error) =>
    showCustomAlert(
      html`Errore: ${message}<br /><br /><strong>${machine}: ${value}</strong>`,
      'Errore',
      '❌',
    );

async function save(reading: Reading) {
  const { store, machine, equipment, value, action } = reading;
  const mine = stay;
  const storeCopy = doc(readingsOf(store));
  const { photo } = reading.seen;
  const photoAddress =
    photo &&
    (await storePhoto(fileOf(photo), `foto_rilevazioni/haccp_${Date.now()}_${reading.user.uid}.jpg`, [
      inField(storeCopy, 'url_immagine'),
    ]));

  const written = writeReading(reading, storeCopy, photoAddress);
  if (!(await isSaved(written, failed(reading)))) return;
  if (equipment.type === 'olio' && (value < FRESH_OIL || action.includes('CAMBIO')))
    settleOilNotices(store, machine).catch((error) => console.warn('Oil notices:', error));

  if (mine !== stay) return;
  markMeasured(machine, {
    hasPhoto: photoAddress !== null,
    valore: value,
    cloro: reading.chlorine ?? '--',
    ph: reading.ph ?? '--',
  });
  await tellSaved(photoAddress === WAITING_FOR_NETWORK);
  // While a weak network took its time, somebody may have begun with the next machine.
  if (mine !== stay || chosenMachine() !== machine) return;
  resetScan();
  await goOn();
}

const tellSaved = (photoWaits: boolean) =>
  photoWaits
    ? showCustomAlert(
        html`
          ✅ Rilevazione salvata.<br /><br />🌐 Rete debole o assente: la foto è stata messa in coda e partirà in
          background appena torna il segnale.
        `,
        'Salvato Offline',
        '🚀',
      )
    : showCustomAlert(html`✅ Salvato!`, 'Successo', '🎉');

/** Back to the phase that has asked for the reading, or on to the register that now shows it. */
async function goOn() {
  const openPhase = waitingPhase.value;
  waitingPhase.value = null;
  if (openPhase) await openPhase();
  else if (isDisplayed('mode-rilevazione')) setMode('registro');
}
