import { addDoc, doc, serverTimestamp, updateDoc } from 'firebase/firestore';
import { html } from 'lit-html';
import { goToForm } from '../frame/list-then-form';
import { element, field, show, write } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { isSaved } from '../ground/writing';
import { whileButtonWorks } from '../shell/busy-button';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, spokenLabel } from '../shell/dictionary';
import { typedNumber } from '../shell/numbers';
import {
  CONFIG_MACCHINARI,
  type EquipmentRecord,
  type EquipmentType,
  equipmentOf,
  equipmentRecords,
  type PhotoRule,
} from './equipment';
import { POOL_LIMITS } from './judgement';

const POOL_FIELDS = [
  ['minCloro', 'Cloro Min (mg/l)'],
  ['maxCloro', 'Cloro Max (mg/l)'],
  ['minPh', 'pH Min'],
  ['maxPh', 'pH Max'],
] as const;

const numberField = (id: string, caption: unknown, placeholder = '') => html`
  <label id="row-${id}" class="field">
    <span>${caption}</span>
    <input id=${id} type="text" autocomplete="off" placeholder=${placeholder} />
  </label>
`;

const poolField = ([name, caption]: (typeof POOL_FIELDS)[number]) => numberField(`loc-mac-${name}`, caption);

/** Where a store's equipment is described: new equipment, or one that is being changed. */
export const equipmentForm = html`
  <form id="loc-mac-form" class="stack" @submit=${addLocaleMachine}>
    <div class="fields">
      <label class="field">
        ${label('opt_tipo')}
        <select id="loc-mac-type" @change=${toggleMachineTypeUI}></select>
      </label>
      <label class="field">
        ${label('opt_nome_attrez')}
        <input id="loc-mac-name" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_nome_attr" />
      </label>
      <div class="pair">
        ${numberField('loc-mac-min', html`<span id="lbl-mac-min"></span>`)}
        ${numberField('loc-mac-max', html`<span id="lbl-mac-max"></span>`)}
      </div>
      <div class="pair">${POOL_FIELDS.slice(0, 2).map(poolField)}</div>
      <div class="pair">${POOL_FIELDS.slice(2).map(poolField)}</div>
      <div class="pair">
        ${numberField('loc-mac-umidita', 'Umidità Max (%)', 'Es. 65')}
        ${numberField('loc-mac-lux', 'Lux Max', 'Es. 100')}
      </div>
      <label id="row-loc-mac-photo" class="field">
        ${label('opt_regola_foto')}
        <select id="loc-mac-photo">
          <option value="OPTIONAL" data-i18n="opt_foto_fac"></option>
          <option value="MANDATORY" data-i18n="opt_foto_obb"></option>
          <option value="NONE" data-i18n="opt_foto_no"></option>
        </select>
      </label>
      <label id="row-loc-mac-locked" class="switch">
        ${label('opt_locked_testo')}
        <input id="loc-mac-locked" type="checkbox" />
      </label>
    </div>
    <fieldset class="stack">
      <div class="fields">
        <label class="field">
          <span>📡 ID Sensore IoT / MAC Address UbiBot (Opzionale)</span>
          <input id="loc-mac-iot" type="text" autocomplete="off" placeholder="Es. E8:DB:84:12:34:56" />
        </label>
        <label class="field">
          <span>🔌 Canale di Lettura (Sonda)</span>
          <select id="loc-mac-probe">
            <option value="interna">Sensore Interno (Temp. Ambiente / Cella Positiva)</option>
            <option value="esterna">Sonda Esterna con Cavo (Temp. Negativa / Gelo)</option>
          </select>
        </label>
      </div>
      <p class="muted small">
        ${spokenLabel(
          'Con un sensore le temperature arrivano da sole. Lo stesso indirizzo può servire due macchinari, con canali diversi.',
          'With a sensor the temperatures come by themselves. One address can serve two machines, on different channels.',
        )}
      </p>
    </fieldset>
    <div class="toolbar">
      <button id="btn-save-macchinario" type="submit" class="btn">
        <span id="loc-mac-adds">${label('opt_salva_conf')}</span>
        <span id="loc-mac-changes" class="hidden"></span>
      </button>
    </div>
  </form>
`;

const typeChosen = () => (field('loc-mac-type').value || 'freddo') as EquipmentType;

/** The record that the form changes; without one it describes new equipment. */
const edited = perStore<{ id: string; name: string } | null>(() => null);
export const editingMachineId = () => edited.value?.id ?? null;

/** What the form asks for each type: the captions of its limits, and which rows it has beside them. */
const FORM_OF_TYPE: Record<
  EquipmentType,
  { min?: [string, string]; max?: [string, string]; photo?: true; locked?: true }
> = {
  freddo: { min: ['Min °C', '-25'], max: ['Max °C', '-18'], photo: true, locked: true },
  caldo: { photo: true },
  olio: { max: ['Limite Max Polari (%)', 'Es. 25'], photo: true, locked: true },
  spa: { min: ['Temp. Min °C', 'Es. 26'], max: ['Temp. Max °C', 'Es. 30'] },
  ambiente: { min: ['Temp. Min °C', 'Es. 10'], max: ['Temp. Max °C', 'Es. 25'], photo: true },
};

/** Fits the form to the chosen type. */
export function toggleMachineTypeUI() {
  const type = typeChosen();
  const form = FORM_OF_TYPE[type];
  for (const limit of ['min', 'max'] as const) {
    const [caption, placeholder] = form[limit] ?? ['', ''];
    show(`row-loc-mac-${limit}`, caption !== '');
    write(`lbl-mac-${limit}`, caption);
    field(`loc-mac-${limit}`).placeholder = placeholder;
  }
  for (const [name] of POOL_FIELDS) show(`row-loc-mac-${name}`, type === 'spa');
  for (const name of ['umidita', 'lux']) show(`row-loc-mac-${name}`, type === 'ambiente');
  show('row-loc-mac-photo', form.photo === true);
  show('row-loc-mac-locked', form.locked === true);
}

/** Fills the form with equipment that is to be changed. */
export function editMacchinario(id: string, name: string) {
  const equipment = CONFIG_MACCHINARI.value[name];
  if (!equipment) return;
  edit({ id, name });
  field('loc-mac-type').value = equipment.type;
  field('loc-mac-photo').value = equipment.photoRule;
  field('loc-mac-probe').value = equipment.iot_probe;
  field('loc-mac-locked').checked = equipment.locked === true;
  fillFields({
    name,
    min: equipment.min,
    max: equipment.max,
    iot: equipment.iot_id,
    umidita: equipment.umidita_max,
    lux: equipment.lux_max,
    ...Object.fromEntries(POOL_FIELDS.map(([limit]) => [limit, equipment[limit]])),
  });
  toggleMachineTypeUI();
  goToForm(element('loc-mac-form')!);
}

function edit(equipment: typeof edited.value) {
  edited.value = equipment;
  write('loc-mac-changes', `💾 Salva Modifiche: ${equipment?.name}`);
  show('loc-mac-changes', equipment !== null);
  show('loc-mac-adds', equipment === null);
}

function fillFields(values: Record<string, string | number | null | undefined>) {
  for (const [name, value] of Object.entries(values)) field(`loc-mac-${name}`).value = String(value ?? '');
}

/** Makes the form ready for the next new equipment. Type, photo rule, lock and channel mostly stay the same. */
export function emptyForm() {
  edit(null);
  fillFields({ name: '', min: '', max: '', iot: '', umidita: '', lux: '', ...POOL_LIMITS });
  toggleMachineTypeUI();
}

/** Saves the form: as new equipment, or into the record that is being changed. */
export async function addLocaleMachine() {
  const store = openStore();
  if (!store || !equipmentRecords.value) {
    await showCustomAlert(html`Attendi caricamento...`, 'Caricamento');
    return;
  }
  const record = typedRecord();
  const missing = whatIsMissing(record);
  if (missing) {
    await showCustomAlert(html`${missing}`, 'Dati Mancanti');
    return;
  }
  const id = editingMachineId();
  const write = () =>
    id
      ? updateDoc(doc(equipmentOf(store), id), { ...record })
      : addDoc(equipmentOf(store), { ...record, creato_il: serverTimestamp() });
  let saved = false;
  await whileButtonWorks('btn-save-macchinario', 'Salvataggio...', async () => {
    saved = await isSaved(write(), failed);
  });
  // The button had other words meanwhile, and somebody may have turned to the next record, or store.
  edit(edited.value);
  if (!saved) return;
  if (openStore() === store && editingMachineId() === id) emptyForm();
  const outcome = id ? '✅ Attrezzatura modificata con successo!' : '✅ Attrezzatura aggiunta!';
  await showCustomAlert(html`${outcome}`, 'Successo');
}

const failed = (error: Error) => showFailure('Errore: ', error);

function typedRecord(): EquipmentRecord {
  const type = typeChosen();
  const number = (name: string) => typedNumber(field(`loc-mac-${name}`).value);
  return {
    type,
    name: field('loc-mac-name').value.trim(),
    min: number('min'),
    max: number('max'),
    locked: FORM_OF_TYPE[type].locked === true && field('loc-mac-locked').checked,
    photoRule: FORM_OF_TYPE[type].photo ? (field('loc-mac-photo').value as PhotoRule) : 'NONE',
    iot_id: field('loc-mac-iot').value.trim().toUpperCase() || null,
    iot_probe: field('loc-mac-probe').value as 'interna' | 'esterna',
    ...(type === 'spa' &&
      Object.fromEntries(POOL_FIELDS.map(([limit]) => [limit, number(limit) ?? POOL_LIMITS[limit]]))),
    ...(type === 'ambiente' && { umidita_max: number('umidita'), lux_max: number('lux') }),
  };
}

function whatIsMissing({ name, type, min, max }: EquipmentRecord) {
  if (!name) return "Inserisci il Nome dell'attrezzatura.";
  if (type !== 'caldo' && type !== 'ambiente' && max === null)
    return 'Limite Max obbligatorio per questa attrezzatura.';
  if ((type === 'freddo' || type === 'spa') && min === null) return 'Inserisci la temperatura Minima.';
  return undefined;
}
