import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { listThenForm } from '../frame/list-then-form';
import { element } from '../ground/page';
import { openStore } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, richText, spoken, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { save } from '../shell/saving';
import { logAction } from '../stores/audit-record';
import { editingMachineId, editMacchinario, endEditing, equipmentForm, nameInUse } from './equipment-form';
import {
  changeEquipment,
  equipmentRecords,
  isNameInUse,
  type ListedEquipment,
  moveEquipmentToTrash,
  type PhotoRule,
} from './equipment-record';
import { allLimitsText, equipmentIcon } from './equipment-texts';

/** The configuration card with a store's equipment. */
export const equipmentCard = listThenForm({
  list: html`
    <h4>${label('opt_lista_macc')}</h4>
    <div id="loc-mac-list" class="stack"></div>
  `,
  form: equipmentForm,
  change: { isOn: editingMachineId, end: endEditing },
});

/** Lists the open store's equipment in its configuration card. */
export function showEquipmentList() {
  const records = equipmentRecords.value;
  render(
    records === null
      ? html`<p class="empty">${text('js_caricamento')}</p>`
      : listed(
          records,
          row,
          spoken('Nessun macchinario: aggiungi il primo.', 'No equipment yet: add the first.'),
        ),
    element('loc-mac-list')!,
  );
}

const photoMark = (rule: PhotoRule) =>
  ({
    MANDATORY: `🚨 ${spoken('FOTO', 'PHOTO')}`,
    NONE: `🚫 ${spoken('NO FOTO', 'NO PHOTO')}`,
    OPTIONAL: '📸',
  })[rule];

function row(equipment: ListedEquipment) {
  const { id, active, type, iot_id, iot_probe, photoRule } = equipment;
  const name = equipment.name || spoken('Sconosciuto', 'Unknown');
  const state = active ? spoken('Attivo', 'On') : spoken('Spento', 'Off');
  const [change, remove] = [spoken('Modifica', 'Edit'), spoken('Elimina', 'Delete')];
  return html`
    <li class="machine-row" ?data-off=${!active}>
      <div class="machine-about">
        <strong>${equipmentIcon(type)} ${name}</strong>
        ${active ? nothing : html`<span class="chip">[${spoken('SPENTO', 'OFF')}]</span>`}
        ${iot_id ? html`<span class="chip info">📡 ${spoken('IOT ATTIVO', 'SENSOR ON')}</span>` : nothing}
        <p class="muted small">
          ${[allLimitsText(equipment), photoMark(photoRule)].filter(Boolean).join(' | ')}
        </p>
        ${iot_id ? html`<p class="muted small">MAC: ${iot_id} (${iot_probe})</p>` : nothing}
      </div>
      <label class="switch">
        <span>${state}</span>
        <input type="checkbox" aria-label="${state}: ${name}" .checked=${live(active)} @change=${() => toggleMachineActive(id, active)} />
      </label>
      <div class="toolbar">
        <button type="button" class="btn btn-quiet" aria-label="${change}: ${name}" @click=${() => editMacchinario(id)}>✏️ ${change}</button>
        <button type="button" class="btn btn-quiet" aria-label="${remove}: ${name}" @click=${() => deleteMacchinario(id, name)}>${remove}</button>
      </div>
    </li>
  `;
}

/** Switches equipment on or off. If it is off, it stays in the list but needs no readings. */
export async function toggleMachineActive(id: string, active: boolean) {
  const store = openStore();
  if (!store) return;
  const { name = '' } = equipmentRecords.value?.find((one) => one.id === id) ?? {};
  if (!active && isNameInUse(name, id)) {
    showEquipmentList();
    await showCustomAlert(nameInUse(name));
    return;
  }
  await save({
    write: () => changeEquipment(store, id, { active: !active }),
    failed(error) {
      // Saving failed: sets the switch back to the stored state.
      showEquipmentList();
      showFailure(spoken('Impossibile aggiornare lo stato: ', 'It could not be switched on or off: '), error);
    },
  });
}

/** Moves equipment to the trash. Only the technician's console can restore it. */
export async function deleteMacchinario(id: string, name = id) {
  const store = openStore();
  if (!store) {
    await showCustomAlert(html`ERRORE CRITICO: CURRENT_LOCALE è null o vuoto!`, 'Errore Debug');
    return;
  }
  const question = richText('js_conf_sposta_cestino', [name, store]);
  if (!(await showCustomConfirm(question, text('js_titolo_elimina_attr')))) return;
  if (openStore() !== store) return;
  const moved = await save({
    write: () => moveEquipmentToTrash(store, id),
    failed: (error) => showFailure(`${text('js_errore_db')} `, error, text('js_avviso_default')),
  });
  if (!moved) return;
  logAction('DELETE_MACCHINARIO', `Eliminato: ${name}`);
  await showCustomAlert(richText('js_msg_spostato_cestino', [store]), text('js_fatto'));
}
