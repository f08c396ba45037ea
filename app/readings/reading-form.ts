import { typedBulk, typedNumber } from '../ground/numbers';
import { element, emptyFields, field, hide, show, write } from '../ground/page';
import type { PoolCheck, ThermalCycle } from '../register/register-record';
import { showCustomConfirm } from '../shell/dialogs';
import { richText, spoken, text } from '../shell/dictionary';
import { unlock } from '../shell/locked';
import { isMistyped, isMistypedBulk, isMistypedCount, isMistypedHeat } from '../shell/mistyped';
import { forgetCorrection, offerCorrections } from './corrections';
import { CONFIG_MACCHINARI, type Equipment, type EquipmentType } from './equipment-record';
import { limitText, rangeText } from './equipment-texts';
import { cycleGoal, judge } from './judgement';
import { chosenEquipment, chosenMachine, showTiles } from './machine-choice';
import { taken } from './taken';

const numberIn = (id: string) => typedNumber(field(id).value);
export const valueField = () => field('res-temp-input');

/** Sets the form up for the equipment that has just been chosen. */
export function machineChosen() {
  const equipment = chosenEquipment();
  taken.value.beginnings++;
  if (equipment) keepWhatBelongsTo(chosenMachine());
  showTiles();
  write('res-machine', chosenMachine());
  valueField().value = '';
  markOverride(false);
  hide('res-photo-error');
  show('res-area', equipment !== undefined);
  for (const part of ['res-spa-values', 'res-spa-panel']) show(part, equipment?.type === 'spa');
  show('res-termico-panel', equipment?.type === 'caldo');
  show('res-photo-area', equipment?.photoRule !== 'NONE');
  show('res-photo-hint', equipment === undefined);
  write('btn-camera', cameraLabel(equipment));
  field('btn-camera').disabled = equipment === undefined;
  lockValue(equipment?.photoRule === 'MANDATORY');
  showNextStep();
  updateCorrectionDropdown(chosenMachine());
  showLimits();
}

/** How long somebody may turn away from a reading and go on with it. */
const MINUTES = 10 * 60_000;

const isOld = () => taken.value.touched > 0 && Date.now() - taken.value.touched > MINUTES;

/** On a tablet that was left lying with a begun reading, the first touch begins anew. */
export function dropOldReading() {
  if (!isOld()) return;
  forgetReading();
  machineChosen();
}

/** What was typed or photographed for another machine, or this morning, is no part of the reading that begins now. */
function keepWhatBelongsTo(machine: string) {
  const before = taken.value;
  if (before.machine !== machine || isOld()) forgetReading();
  before.machine = machine;
}

export const noteTouch = () => {
  taken.value.touched = Date.now();
};

/** Holds what is typed against the limits of the machine, which may be changed meanwhile. */
export function showLimits() {
  const equipment = chosenEquipment();
  if (equipment) describeValue(equipment);
  checkCompliance();
}

function cameraLabel(equipment: Equipment | undefined) {
  if (!equipment) return spoken('⬅️ Seleziona Macchinario', '⬅️ Choose the equipment');
  return equipment.photoRule === 'MANDATORY'
    ? spoken('📸 FOTO OBBLIGATORIA', '📸 PHOTO REQUIRED')
    : spoken('📸 Scatta Foto (Facoltativa)', '📸 Take a photo (optional)');
}

/** Says what is measured, and between which limits it should lie. */
function describeValue(equipment: Equipment) {
  const [name, limits, placeholder] = valueTexts(equipment);
  write('res-value-label', name);
  write('res-value-limits', limits && `(${limits})`);
  valueField().placeholder = placeholder;
  const { minCloro, maxCloro, minPh, maxPh } = equipment;
  write('hint-res-spa-cloro', rangeText(minCloro, maxCloro, ''));
  write('hint-res-spa-ph', rangeText(minPh, maxPh, ''));
}

function valueTexts({ type, min, max }: Equipment): [name: string, limits: string, placeholder: string] {
  if (type === 'olio')
    return [spoken('DEGRADO OLIO', 'OIL DEGRADATION'), max === null ? '' : `Max ${limitText(max)}%`, '% TPM'];
  if (type === 'caldo')
    return [spoken('TEMP. FINE CICLO', 'TEMP. AT END OF CYCLE'), spoken('Cuore', 'Core'), 'Temp °C'];
  const name = spoken('TEMPERATURA', 'TEMPERATURE');
  return [name, rangeText(min, max), type === 'spa' ? 'Temp °C' : '--.-'];
}

/** Closes the value to typing, and shows how it can be opened; or opens it. */
export function lockValue(locked: boolean) {
  valueField().disabled = locked;
  show('btn-unlock-temp', locked);
}

/** Whether the value is typed where a photo should give it. The reading will say so. */
export function markOverride(on: boolean) {
  taken.value.isManualOverride = on;
  show('res-manual-notice', on);
}

/** Opens a closed value, once somebody answers for it. */
export async function unlockValue() {
  const machine = chosenMachine();
  if (!(await showCustomConfirm(richText('js_alert_sblocco_msg'), text('js_alert_sblocco_titolo')))) return;
  if (chosenMachine() !== machine) return;
  valueField().disabled = false;
  markOverride(true);
  valueField().focus();
}

export const updateCorrectionDropdown = (machine: string) => {
  const equipment = CONFIG_MACCHINARI.value[machine];
  if (equipment) offerCorrections(equipment.type);
};

export const measured = () => ({
  value: numberIn('res-temp-input'),
  chlorine: numberIn('res-spa-cloro'),
  ph: numberIn('res-spa-ph'),
  cycle: field('res-termico-tipo').value,
});

/** Judges a value that is being typed, or was read from a photo. */
export function judgeAnew() {
  const equipment = chosenEquipment();
  if (equipment) forgetCorrection(equipment.type);
  checkCompliance();
}

/** Holds what the form says against the limits. */
export function checkCompliance(): boolean {
  const equipment = chosenEquipment();
  const judgement = equipment ? judge(equipment, measured()) : null;
  const goal = cycleGoal(measured().cycle);
  write('hint-res-termico-tipo', rangeText(goal.min, goal.max));
  write('res-status', judgement?.words ?? '--');
  field('res-measure').dataset.tone = judgement?.tone ?? '';
  show('res-correction-area', judgement?.compliant === false);
  return judgement?.compliant ?? false;
}

/**
 * Whether something beside the value is no number, or could be another one: a water meter at "1.250" has not run for one cubic
 * metre, nor does "1,30" mean a minute. All of that may be empty, so nothing else would tell.
 */
export const isExtraMistyped = () =>
  isMistyped('res-spa-cloro-comb', 'res-spa-torbidita') ||
  isMistypedBulk('res-spa-reintegro') ||
  isMistypedCount('res-spa-bagnanti', 'res-termico-minuti') ||
  isMistypedHeat('res-termico-temp-start');

/** What pools and thermal cycles record beside the value. Nobody in the water is a count, and an empty field is none. */
export function extractExtraRilevazioneData(type: EquipmentType): Partial<PoolCheck & ThermalCycle> {
  const whole = (id: string, read = typedNumber) => {
    const typed = read(field(id).value);
    return typed === null ? null : Math.trunc(typed);
  };
  if (type === 'spa')
    return {
      cloro_combinato: numberIn('res-spa-cloro-comb'),
      torbidita: numberIn('res-spa-torbidita'),
      reintegro_mc: whole('res-spa-reintegro', typedBulk),
      num_bagnanti: whole('res-spa-bagnanti'),
      lavaggio_filtri: field('res-spa-lavaggio').checked,
    } satisfies PoolCheck;
  if (type === 'caldo')
    return {
      prodotto_lavorato: field('res-termico-prodotto').value,
      tipo_ciclo: field('res-termico-tipo').value,
      temp_iniziale: numberIn('res-termico-temp-start'),
      minuti_ciclo: whole('res-termico-minuti'),
      sonda_cuore: field('res-termico-sonda').checked,
    } satisfies ThermalCycle;
  return {};
}

/** Shows the photo that the reading would be saved with, wherever the form is. */
export function showPhoto() {
  const { photo } = taken.value;
  const preview = element<HTMLImageElement>('res-photo-preview')!;
  if (photo) preview.src = photo;
  else preview.removeAttribute('src');
  show('res-photo-preview', photo !== null);
  showNextStep();
}

/** Where there has to be a photo, it comes first. */
function showNextStep() {
  const isPhoto = chosenEquipment()?.photoRule === 'MANDATORY' && taken.value.photo === null;
  element('btn-camera')!.classList.toggle('btn-quiet', !isPhoto);
  element('btn-save-haccp')!.classList.toggle('btn-quiet', isPhoto);
}

/** Lets go of the photo and of what is still to be read from it. */
function forgetPhoto() {
  taken.value.photo = null;
  taken.value.scaling = Promise.resolve(null);
  taken.value.awaited = null;
  taken.value.originalOcrValue = null;
  write('res-photo-progress', '');
  hide('res-time-line');
  showPhoto();
}

/** Takes the reading back to its beginning: without photo and value, until equipment is chosen again. The note stays. */
export function resetScan() {
  hide('res-area');
  forgetPhoto();
  emptyFields(element('res-area')!, ['res-note']);
  checkCompliance();
}

/** Ends the reading. The next one begins with its own first touch, also while this one is still on its way. */
export function forgetReading() {
  unlock(element('reading-form')!);
  resetScan();
  taken.value.touched = 0;
  field('res-note').value = '';
}

/** Takes the reading of the same equipment from the beginning. */
export function startAgain() {
  resetScan();
  machineChosen();
}
