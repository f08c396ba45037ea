import { httpsCallable } from 'firebase/functions';
import { storeNow } from '../ground/clock';
import { functions } from '../ground/cloud';
import { element, hide, isDisplayed, show, write } from '../ground/page';
import { exactTimeText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { linguaAttuale, spoken, text } from '../shell/dictionary';
import { closeKeypad } from '../shell/keypad';
import { drawPicture } from '../shell/pictures';
import { takeNoTapYet } from '../shell/stray-taps';
import { isBeingTyped } from '../shell/typing';
import { pickValue } from './display-text';
import { chosenEquipment } from './machine-choice';
import { judgeAnew, lockValue, markOverride, showPhoto, valueField } from './reading-form';
import { taken } from './taken';

/** How long the recognition may take. The value can be typed all the while. */
const PATIENCE = 10_000;

/** Opens the camera. On a computer it asks for a picture file. */
export const takePhoto = () => element('cameraInput')!.click();

export function photoTaken(event: Event) {
  const input = event.target as HTMLInputElement;
  const photo = input.files?.[0];
  // Else the same file could not be chosen again.
  input.value = '';
  if (photo) handleImageUpload(photo);
}

/** A value that was read from one photo must not stand under the next. A typed one stays. */
function forgetReadValue() {
  const reading = taken.value;
  if (reading.originalOcrValue !== null && valueField().value === String(reading.originalOcrValue)) {
    valueField().value = '';
    judgeAnew();
  }
  reading.originalOcrValue = null;
}

/** Keeps a photo with the reading, and fills in the value that its display shows. */
export async function handleImageUpload(file: File) {
  const reading = taken.value;
  const mine = Symbol('recognition');
  reading.awaited = mine;
  forgetReadValue();
  const counts = () => taken.value.awaited === mine;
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
    // What has been typed meanwhile stays, where it may be typed at all.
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
    // Nothing moves under the fingers of somebody who types already.
    if (counts() && !isDisplayed('virtual-keypad')) showValueBesidePhoto();
  }
}

/** On a phone the photo has pushed the value down. In the middle it stands between the photo and the save button. */
const showValueBesidePhoto = () =>
  element('res-measure')!.scrollIntoView({ behavior: 'smooth', block: 'center' });

/** Draws a photo at most so wide, small enough for a weak network. */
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
  taken.value.isManualOverride = true;
}

interface Recognition {
  success: boolean;
  message?: string;
  rawText?: string;
}

/** Asks the cloud function for all the text on a photo. */
async function recognise(photo: string): Promise<string> {
  const analyzeImage = httpsCallable<{ image: string }, Recognition>(functions, 'analyzeImage', {
    timeout: PATIENCE,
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
  taken.value.originalOcrValue = value;
  lockValue(equipment?.locked === true);
  if (value !== null || equipment?.locked) valueField().value = String(value ?? '');
  else valueField().placeholder = text('js_ins_temp');
  // The keypad that somebody has opened meanwhile shows it, too, unless the value is closed now: what was typed into that, nothing
  // would tell from what the photo says. The finger on its way to the next key would save it unread.
  if (isBeingTyped(valueField())) {
    if (equipment?.locked) {
      closeKeypad();
      takeNoTapYet(element('reading-form')!);
    } else valueField().click();
  }
  judgeAnew();
  if (value === null && equipment?.locked)
    await showCustomAlert(text('js_ocr_fallito_msg'), text('js_ocr_fallito'), '⚠️');
}
