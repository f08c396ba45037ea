import type { Subsystem } from '../frame/subsystem';
import { whenStoreIsLeft } from '../ground/state';
import { addUnsavedCheck } from '../shell/unsaved';
import { currentReading } from './current-reading';
import { deleteMacchinario, equipmentCard, showEquipmentList, toggleMachineActive } from './equipment-card';
import {
  addLocaleMachine,
  editingMachineId,
  editMacchinario,
  followEdited,
  toggleMachineTypeUI,
} from './equipment-form';
import { CONFIG_MACCHINARI, equipmentRecords, loadMacchinariConfig } from './equipment-record';
import { JUST_MEASURED_MACHINES, waitingPhase } from './just-measured';
import { refillMachineSelect, showMachineChoices } from './machine-choice';
import { checkOilWarnings, registerOilChange } from './oil-notices';
import { handleImageUpload, populateResults, resizeImage } from './photo-reading';
import {
  checkCompliance,
  discardOldReading,
  endReading,
  extractExtraRilevazioneData,
  resetScan,
  showLimits,
  updateCorrectionDropdown,
} from './reading-form';
import { readingScreen } from './reading-screen';
import { handleSave } from './save-reading';

/** The screen for new readings, and the configuration of a store's equipment. */
export const readings = {
  screens: [
    {
      mode: 'rilevazione',
      heading: ['rilevazione_titolo', 'Nuova Rilevazione'],
      content: readingScreen,
      opened: refillMachineSelect,
    },
  ],
  storeCards: { 'card-config-macchinari': equipmentCard },
  storeValues: { CONFIG_MACCHINARI, JUST_MEASURED_MACHINES },
  operations: {
    loadMacchinariConfig,
    toggleMachineTypeUI,
    checkCompliance,
    checkOilWarnings,
  },
  outside: {
    refillMachineSelect,
    toggleMachineActive,
    editMacchinario,
    addLocaleMachine,
    deleteMacchinario,
    updateCorrectionDropdown,
    extractExtraRilevazioneData,
    resetScan,
    resizeImage,
    handleImageUpload,
    populateResults,
    handleSave,
    registerOilChange,
    get machinesLoaded() {
      return equipmentRecords.value !== null;
    },
    get editingMachineId() {
      return editingMachineId();
    },
    get returnToWorkflow() {
      return waitingPhase.value !== null;
    },
    get isManualOverride() {
      return currentReading.value.isManualOverride;
    },
    get originalOcrValue() {
      return currentReading.value.originalOcrValue;
    },
  },
  ready() {
    for (const show of [showMachineChoices, showLimits]) CONFIG_MACCHINARI.whenSet(show);
    equipmentRecords.whenSet(showEquipmentList);
    followEdited();
    whenStoreIsLeft(endReading);
    for (const touch of ['pointerdown', 'focusin', 'keydown'])
      document.addEventListener(touch, discardOldReading, { capture: true });
    addUnsavedCheck(() => currentReading.value.photo !== null);
  },
} satisfies Subsystem;
