import type { QuerySnapshot } from 'firebase/firestore';
import { follow, release, stopOf } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { openStore, stay } from '../ground/state';
import {
  CONFIG_MACCHINARI,
  type EquipmentRecord,
  equipmentOf,
  equipmentRecords,
  fromRecord,
} from './equipment';
import { showEquipmentList } from './equipment-card';
import { emptyForm } from './equipment-form';
import { showMachineChoices } from './machine-choice';
import { forgetReading, showLimits } from './reading-form';
import { offerMachines } from './register/reading-list';
import { populateGraphSelect } from './trend/store-trend';

/** Holds the listener until the store is left, or until it fails: then the next call opens it again. */
const SLOT = 'unsubMacchinariConfig';

/** The stay in a store for which the forms have been filled. */
let filledDuring: number | undefined;

/** Follows the equipment of the open store, for the reading screen and for the store's configuration. */
export function loadMacchinariConfig() {
  const store = openStore();
  if (!store) return;
  if (filledDuring !== stay) {
    emptyForm();
    forgetReading();
    filledDuring = stay;
  }
  showEquipment();
  if (stopOf(SLOT)) return;
  follow(
    SLOT,
    equipmentOf(store),
    // Without a network a device that has never read the equipment must not say that there is none.
    (found) => isAnswer(found) && showFound(found),
    () => release(SLOT),
  );
}

function showFound(found: QuerySnapshot<EquipmentRecord>) {
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  const kept = found.docs
    .map((document) => ({ id: document.id, record: document.data() }))
    .filter(({ record }) => !record.deleted)
    .sort((one, other) => compare(one.record.name, other.record.name));
  equipmentRecords.value = kept;
  CONFIG_MACCHINARI.value = Object.fromEntries(kept.map(({ record }) => [record.name, fromRecord(record)]));
  showEquipment();
}

function showEquipment() {
  showMachineChoices();
  showLimits();
  showEquipmentList();
  offerMachines();
  populateGraphSelect();
}
