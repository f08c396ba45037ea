import { type DocumentReference, doc } from 'firebase/firestore';
import { html } from 'lit-html';
import { setMode } from '../frame/screens';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { element, field, isDisplayed } from '../ground/page';
import { openStore, stay } from '../ground/state';
import { reasonOf, showCustomAlert } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { locked } from '../shell/locked';
import { isMistypedOvenTemperature } from '../shell/mistyped';
import { WAITING_FOR_NETWORK } from '../shell/offline-photos';
import { inField, storePhoto } from '../shell/photo-storage';
import { fileFromDataUrl } from '../shell/pictures';
import { save } from '../shell/saving';
import { trackEdits } from '../shell/unsaved';
import { chosenCorrection, needsNote } from './corrective-actions';
import { currentReading } from './current-reading';
import { judge } from './judgement';
import { markMeasured, waitingPhase } from './just-measured';
import { chosenEquipment, chosenMachine } from './machine-choice';
import { addReading, type NewReading } from './new-reading-record';
import { settleOilNotices } from './oil-notice-record';
import {
  endReading,
  extractExtraRilevazioneData,
  isExtraMistyped,
  machineChosen,
  measured,
} from './reading-form';
import { readingsOf, type StoredReading } from './reading-record';

/** Below this share of polar compounds, in %, the oil of a fryer is fresh. */
const FRESH_OIL = 10;

/**
 * Saves the reading in the form, and returns to the phase or the register, unless the user has begun another reading.
 */
export async function handleSave() {
  const store = openStore();
  if (!store)
    return refuse(spoken('Nessun locale selezionato!', 'No store is selected!'), spoken('Errore', 'Error'));
  if (!auth.currentUser)
    return refuse(spoken('Utente non connesso.', 'You are not logged in.'), spoken('Errore', 'Error'));

  const equipment = chosenEquipment();
  const { value, chlorine, ph } = measured();
  const judgement = equipment && judge(equipment, measured());
  if (!equipment || value === null || !judgement)
    return equipment?.type === 'spa'
      ? refuse(
          spoken('Inserisci Temperatura, Cloro e pH.', 'Enter temperature, chlorine and pH.'),
          text('js_dati_mancanti'),
        )
      : refuse(
          spoken('Dati incompleti.', 'The data are incomplete.'),
          text('js_attenzione'),
          'res-temp-input',
        );

  if (isMistypedOvenTemperature('res-temp-input')) return;

  // If the reading is compliant, ignore the hidden dropdown: it may still hold the corrective action for a mistyped
  // value.
  const action = judgement.compliant ? null : chosenCorrection();
  if (action === '')
    return refuse(
      spoken("⚠️ È richiesta un'Azione Correttiva.", '⚠️ A corrective action is required.'),
      text('js_attenzione'),
      'res-correction',
    );
  const note = field('res-note').value;
  if (needsNote(action) && !note.trim())
    return refuse(
      spoken('Scrivi nelle note che cosa è stato fatto.', 'Write in the notes what was done.'),
      text('js_dati_mancanti'),
      'res-note',
    );
  if (isExtraMistyped()) return;
  const extra = extractExtraRilevazioneData(equipment.type);
  if (extra.prodotto_lavorato?.trim() === '')
    return refuse(
      spoken(
        'Inserisci il Prodotto Lavorato (Es. Lasagna, Gelato...).',
        'Enter the processed product (e.g. lasagne, ice cream...).',
      ),
      text('js_dati_mancanti'),
      'res-termico-prodotto',
    );

  const ofPool = equipment.type === 'spa' ? { chlorine, ph } : { chlorine: null, ph: null };
  // Copy the photo's data now: the user may choose the next machine before the photo is ready.
  const { scaling: photo, originalOcrValue, isManualOverride } = currentReading.value;
  const ofPhoto = { photo, originalOcrValue, isManualOverride };
  await saveReading({ store, equipment, value, judgement, action, note, extra, ...ofPool, ...ofPhoto });
}

/** Tells the user why the reading cannot be saved, and focuses the field `missing`, if given. */
async function refuse(message: string, title: string, missing?: string) {
  await showCustomAlert(html`${message}`, title);
  if (missing) field(missing).focus();
}

async function saveReading(reading: NewReading) {
  const { store, equipment, value, chlorine, ph, action } = reading;
  const machine = equipment.name;
  const mine = stay;
  const record = doc(readingsOf(store));
  let photo: string | null = null;
  const isTypedOn = trackEdits();
  const { beginnings } = currentReading.value;
  // Lock the form while saving: if the next reading were typed now, it would be saved with this one's photo.
  const saved = await locked(element('reading-form')!, () =>
    save({
      button: 'btn-save-haccp',
      async prepare() {
        const scaled = await reading.photo;
        photo = scaled && (await storeReadingPhoto(scaled, record));
      },
      write: () => addReading(record, reading, photo),
      // The refusal can arrive while the user is on another screen, so it names the reading.
      failed: (error) =>
        showCustomAlert(
          html`${spoken('Errore', 'Error')}: ${reasonOf(error)}<br /><br /><strong>${machine}: ${value}</strong>`,
          spoken('Errore', 'Error'),
          '❌',
        ),
    }),
  );
  if (!saved) return;
  if (equipment.type === 'olio' && (value < FRESH_OIL || action?.includes('CAMBIO')))
    settleOilNotices(store, machine).catch((error) => console.warn('Oil notices:', error));

  if (mine !== stay) return;
  markMeasured(machine, {
    hasPhoto: photo !== null,
    valore: value,
    cloro: chlorine ?? '--',
    ph: ph ?? '--',
    isAlarm: !reading.judgement.compliant,
  });
  await showSaved(photo === WAITING_FOR_NETWORK);
  // While the reading was being saved, the user may have started another one.
  if (mine !== stay || chosenMachine() !== machine || isTypedOn(element('res-area')!)) return;
  endReading();
  // If the user has reopened the screen for the next reading, stay there.
  if (beginnings === currentReading.value.beginnings) await returnToTask();
  else machineChosen();
}

/** The file name contains the time, so that the technician can delete old photos. */
const storeReadingPhoto = (photo: string, record: DocumentReference<StoredReading>) =>
  storePhoto(fileFromDataUrl(photo), `foto_rilevazioni/haccp_${+storeNow()}_${auth.currentUser!.uid}.jpg`, [
    inField(record, 'url_immagine'),
  ]);

const showSaved = (photoWaits: boolean) =>
  photoWaits
    ? showCustomAlert(
        spoken(
          html`
            ✅ Rilevazione salvata.<br /><br />🌐 Rete debole o assente: la foto è stata messa in coda e partirà in
            background appena torna il segnale.
          `,
          html`
            ✅ Reading saved.<br /><br />🌐 Weak network or none: the photo is waiting and will be sent in the
            background as soon as the signal is back.
          `,
        ),
        spoken('Salvato Offline', 'Saved Offline'),
        '🚀',
      )
    : showCustomAlert(spoken(html`✅ Salvato!`, html`✅ Saved!`), text('js_successo'), '🎉');

/** Returns to the checklist that needs the reading, or to the register, unless the user has left the form. */
async function returnToTask() {
  const openPhase = waitingPhase.value;
  waitingPhase.value = null;
  if (!isDisplayed('mode-rilevazione')) return;
  if (openPhase) await openPhase();
  else setMode('registro');
}
