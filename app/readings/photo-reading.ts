import { httpsCallable } from 'firebase/functions';
import { storeNow } from '../ground/clock';
import { functions } from '../ground/cloud';
import { element, hide, isDisplayed, show, write } from '../ground/page';
import { exactTimeText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { linguaAttuale, spoken, text } from '../shell/dictionary';
import { closeKeypad } from '../shell/keypad';
import { drawPicture } from '../shell/pictures';
import { pauseTaps } from '../shell/stray-taps';
import { isBeingTyped } from '../shell/typing';
import { currentReading } from './current-reading';
import { pickValue } from './display-text';
import { chosenEquipment } from './machine-choice';
import { judgeChangedValue, lockValue, markOverride, showPhoto, valueField } from './reading-form';

/** Timeout of the text recognition, in ms. */
const RECOGNITION_TIMEOUT = 10_000;

/** Opens the camera, or a file dialog on a computer. */
export const takePhoto = () => element('cameraInput')!.click();

export function photoTaken(event: Event) {
  const input = event.target as HTMLInputElement;
  const photo = input.files?.[0];
  // Clear the input: otherwise, the browser would not report it if the user chooses the same file again.
  input.value = '';
  if (photo) handleImageUpload(photo);
}

/** Clears a value that was read from the previous photo. A typed value stays. */
function forgetReadValue() {
  const reading = currentReading.value;
  if (reading.originalOcrValue !== null && valueField().value === String(reading.originalOcrValue)) {
    valueField().value = '';
    judgeChangedValue();
  }
  reading.originalOcrValue = null;
}

/** Adds a photo to the reading, and fills in the value recognised on it. */
export async function handleImageUpload(file: File) {
  const reading = currentReading.value;
  const mine = Symbol('recognition');
  reading.awaited = mine;
  forgetReadValue();
  const counts = () => currentReading.value.awaited === mine;
  const typedBefore = valueField().value;

  hide('res-photo-error');
  write('res-photo-progress', text('js_ottimizzazione'));
  try {
    const scaling = resizeImage(file, 800);
    const before = reading.scaling;
    reading.scaling = scaling.catch(() => before);
    const photo = await scaling;
    if (!counts()) return;
    reading.photo = photo;
    showPhoto();
    if (!navigator.onLine) return typeWithoutNetwork();
    write('res-photo-progress', text('js_analisi_ocr'));
    const read = await recognise(photo);
    if (!counts()) return;
    write('res-photo-progress', '');
    const equipment = chosenEquipment();
    const isTyped = valueField().value !== typedBefore;
    // Keep a value that the user has typed meanwhile, unless the field was locked.
    if (isTyped && (!equipment?.locked || reading.isManualOverride))
      reading.originalOcrValue = pickValue(read, equipment);
    else await populateResults(read);
  } catch (error) {
    console.warn('Foto:', error);
    if (!counts()) return;
    write('res-photo-progress', '');
    write('res-photo-error', `${text('js_errore_ocr')}${(error as Error).message}`);
    show('res-photo-error');
  } finally {
    // Do not scroll to the value while the on-screen keypad is open.
    if (counts() && !isDisplayed('virtual-keypad')) showValueBesidePhoto();
  }
}

/** On a phone, the photo pushes the value down: scroll it back into view. */
const showValueBesidePhoto = () =>
  element('res-measure')!.scrollIntoView({ behavior: 'smooth', block: 'center' });

/** Scales a photo down to the width `widest`, for weak networks. */
export const resizeImage = async (file: Blob, widest: number) =>
  (await drawPicture(file, widest, 'image/jpeg')).toDataURL('image/jpeg', 0.6);

function typeWithoutNetwork() {
  write(
    'res-photo-progress',
    spoken(
      '🌐 Rete Assente: Lettura automatica saltata. Inserisci a mano.',
      '🌐 No network: the photo was not read. Type the value.',
    ),
  );
  lockValue(false);
  valueField().placeholder = 'Temp...';
  currentReading.value.isManualOverride = true;
}

interface Recognition {
  success: boolean;
  message?: string;
  rawText?: string;
}

/** Asks the cloud function for all the text on a photo. */
async function recognise(photo: string): Promise<string> {
  const analyzeImage = httpsCallable<{ image: string }, Recognition>(functions, 'analyzeImage', {
    timeout: RECOGNITION_TIMEOUT,
  });
  const { data } = await analyzeImage({ image: photo.slice(photo.indexOf(',') + 1) });
  if (!data.success) throw new Error(data.message ?? text('js_nessun_testo'));
  return data.rawText ?? '';
}

/** Picks the value out of the recognised text and judges it. */
export async function populateResults(read: string) {
  write('res-time', `${text('js_reg_ora')} ${exactTimeText(storeNow(), linguaAttuale)}`);
  show('res-time-line');
  markOverride(false);
  const equipment = chosenEquipment();
  const value = pickValue(read, equipment);
  currentReading.value.originalOcrValue = value;
  lockValue(equipment?.locked === true);
  if (value !== null || equipment?.locked) valueField().value = String(value ?? '');
  else valueField().placeholder = text('js_ins_temp');
  // If this machine's value has to come from a photo, close the on-screen keypad, and ignore taps for a moment: they
  // could hit the save button. Otherwise, show the new value on the keypad.
  if (isBeingTyped(valueField())) {
    if (equipment?.locked) {
      closeKeypad();
      pauseTaps(element('reading-form')!);
    } else valueField().click();
  }
  judgeChangedValue();
  if (value === null && equipment?.locked)
    await showCustomAlert(text('js_ocr_fallito_msg'), text('js_ocr_fallito'), '⚠️');
}
