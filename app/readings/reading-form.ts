import { typedBulk, typedNumber } from '../ground/numbers';
import { element, emptyFields, field, hide, show, write } from '../ground/page';
import type { PoolCheck, ThermalCycle } from '../register/register-record';
import { showCustomConfirm } from '../shell/dialogs';
import { richText, spoken, text } from '../shell/dictionary';
import { unlock } from '../shell/locked';
import { isMistyped, isMistypedBulk, isMistypedCount, isMistypedOvenTemperature } from '../shell/mistyped';
import { forgetCorrection, offerCorrections } from './corrective-actions';
import { currentReading } from './current-reading';
import { CONFIG_MACCHINARI, type Equipment, type EquipmentType } from './equipment-record';
import { limitText, rangeText } from './equipment-texts';
import { cycleGoal, judge } from './judgement';
import { chosenEquipment, chosenMachine, showTiles } from './machine-choice';

const numberIn = (id: string) => typedNumber(field(id).value);
export const valueField = () => field('res-temp-input');

/** Sets the form up for the equipment that has just been chosen. */
export function machineChosen() {
  const equipment = chosenEquipment();
  currentReading.value.beginnings++;
  if (equipment) discardOtherEntries(chosenMachine());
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

/** How long a user can pause during a reading and then continue it, in ms. */
const MAX_INTERRUPTION = 10 * 60_000;

const isOld = () =>
  currentReading.value.touched > 0 && Date.now() - currentReading.value.touched > MAX_INTERRUPTION;

/** Discards an unfinished reading at the first tap or key press after a long break. */
export function discardOldReading() {
  if (!isOld()) return;
  endReading();
  machineChosen();
}

/** Discards entries and photos that were made for another machine, or too long ago. */
function discardOtherEntries(machine: string) {
  const before = currentReading.value;
  if (before.machine !== machine || isOld()) endReading();
  before.machine = machine;
}

export const noteTouch = () => {
  currentReading.value.touched = Date.now();
};

/** Shows the machine's limits and judges the value again: a colleague may have changed the limits. */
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

/** Shows what is measured, and its limits. */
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

/** Locks the value field and shows the unlock button, or unlocks the field and hides the button. */
export function lockValue(locked: boolean) {
  valueField().disabled = locked;
  show('btn-unlock-temp', locked);
}

/** Stores and shows whether the user has unlocked the value to type it. */
export function markOverride(on: boolean) {
  currentReading.value.isManualOverride = on;
  show('res-manual-notice', on);
}

/** After the user confirms, unlocks the field for the measured value, so that the user can type it. */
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

/**
 * Runs when a value in the form changes. Checks whether the reading is compliant, and clears a corrective action that
 * may no longer fit.
 */
export function judgeChangedValue() {
  const equipment = chosenEquipment();
  if (equipment) forgetCorrection(equipment.type);
  checkCompliance();
}

/** Judges the form's values and shows the outcome. */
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

/** Whether an additional field is mistyped. For example, "1.250" must not be saved as one cubic metre. */
export const isExtraMistyped = () =>
  isMistyped('res-spa-cloro-comb', 'res-spa-torbidita') ||
  isMistypedBulk('res-spa-reintegro') ||
  isMistypedCount('res-spa-bagnanti', 'res-termico-minuti') ||
  isMistypedOvenTemperature('res-termico-temp-start');

/** The additional fields of pools and thermal cycles. Empty number fields are `null`, not 0. */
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

/** Shows the photo that will be saved with the reading. */
export function showPhoto() {
  const { photo } = currentReading.value;
  const preview = element<HTMLImageElement>('res-photo-preview')!;
  if (photo) preview.src = photo;
  else preview.removeAttribute('src');
  show('res-photo-preview', photo !== null);
  showNextStep();
}

/** Highlights the button for the next step: the camera if a required photo is missing, otherwise saving. */
function showNextStep() {
  const isPhoto = chosenEquipment()?.photoRule === 'MANDATORY' && currentReading.value.photo === null;
  element('btn-camera')!.classList.toggle('btn-quiet', !isPhoto);
  element('btn-save-haccp')!.classList.toggle('btn-quiet', isPhoto);
}

/** Discards the photo and its pending recognition. */
function forgetPhoto() {
  currentReading.value.photo = null;
  currentReading.value.scaling = Promise.resolve(null);
  currentReading.value.awaited = null;
  currentReading.value.originalOcrValue = null;
  write('res-photo-progress', '');
  hide('res-time-line');
  showPhoto();
}

/** Clears the photo and all values except the note, and hides their fields until equipment is chosen. */
export function resetScan() {
  hide('res-area');
  forgetPhoto();
  emptyFields(element('res-area')!, ['res-note']);
  checkCompliance();
}

/** Ends the reading and unlocks the form, so that the next reading can begin while this one is still being saved. */
export function endReading() {
  unlock(element('reading-form')!);
  resetScan();
  currentReading.value.touched = 0;
  field('res-note').value = '';
}

/** Begins a new reading of the machine that is already selected. */
export function startAgain() {
  resetScan();
  machineChosen();
}
