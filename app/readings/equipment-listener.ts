import { follow } from '../ground/listeners';
import { openStore } from '../ground/state';
import { CONFIG_MACCHINARI, equipmentOf, equipmentRecords, fromRecord } from './equipment';
import { showEquipmentList } from './equipment-card';
import { showMachineChoices } from './machine-choice';
import { offerMachines } from './register/reading-list';

/** Follows the equipment of the open store, for the reading screen and for the store's configuration. */
export function loadMacchinariConfig() {
  const store = openStore();
  if (!store) return;
  showEquipment();
  follow('unsubMacchinariConfig', equipmentOf(store), (found) => {
    const { compare } = new Intl.Collator(undefined, { numeric: true });
    const kept = found.docs
      .map((document) => ({ id: document.id, record: document.data() }))
      .filter(({ record }) => !record.deleted)
      .sort((one, other) => compare(one.record.name, other.record.name));
    equipmentRecords.value = kept;
    CONFIG_MACCHINARI.value = Object.fromEntries(kept.map(({ record }) => [record.name, fromRecord(record)]));
    showEquipment();
  });
}

function showEquipment() {
  showMachineChoices();
  showEquipmentList();
  offerMachines();
}
