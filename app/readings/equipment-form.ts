import { html, nothing } from 'lit-html';
import { goToForm } from '../frame/list-then-form';
import { typedNumber } from '../ground/numbers';
import { element, emptyFields, field, show, write } from '../ground/page';
import { openStore, perStore, whenStoreIsLeft } from '../ground/state';
import { changesOf } from '../ground/stored';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { isMistyped } from '../shell/mistyped';
import { saveForm } from '../shell/saving';
import {
  addEquipment,
  changeEquipment,
  type Equipment,
  type EquipmentType,
  equipmentRecords,
  isNameInUse,
  type ListedEquipment,
  type PhotoRule,
  POOL_LIMITS,
  renameEquipment,
} from './equipment-record';
import { allLimitsText, limitText } from './equipment-texts';

const POOL_FIELDS = [
  ['minCloro', spokenLabel('Cloro Min (mg/l)', 'Min. chlorine (mg/l)')],
  ['maxCloro', spokenLabel('Cloro Max (mg/l)', 'Max. chlorine (mg/l)')],
  ['minPh', 'pH Min'],
  ['maxPh', 'pH Max'],
] as const;

const LIMITS = ['min', 'max', 'umidita', 'lux', ...POOL_FIELDS.map(([limit]) => limit)];

const numberField = (id: string, caption: unknown, placeholder = '') => html`
  <label id="row-${id}" class="field">
    <span>${caption}</span>
    <input id=${id} type="text" autocomplete="off" placeholder=${placeholder} data-english-placeholder=${placeholder ? placeholder.replace('Es.', 'E.g.') : nothing} />
  </label>
`;

const poolField = ([name, caption]: (typeof POOL_FIELDS)[number]) => numberField(`loc-mac-${name}`, caption);

/** The form for new equipment, or for a machine that is being changed. */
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
        ${numberField('loc-mac-umidita', spokenLabel('Umidità Max (%)', 'Max. humidity (%)'), 'Es. 65')}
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
          <span>
            📡 ${spokenLabel('ID Sensore IoT / MAC Address UbiBot (Opzionale)', 'IoT Sensor ID / UbiBot MAC Address (Optional)')}
          </span>
          <input id="loc-mac-iot" type="text" autocomplete="off" placeholder="Es. E8:DB:84:12:34:56" data-english-placeholder="E.g. E8:DB:84:12:34:56" />
        </label>
        <label class="field">
          <span>🔌 ${spokenLabel('Canale di Lettura (Sonda)', 'Reading Channel (Probe)')}</span>
          <select id="loc-mac-probe">
            <option
              value="interna"
              label="Sensore Interno (Temp. Ambiente / Cella Positiva)"
              data-english-label="Internal Sensor (above 0 °C)"
            ></option>
            <option
              value="esterna"
              label="Sonda Esterna con Cavo (Temp. Negativa / Gelo)"
              data-english-label="External Probe (below 0 °C)"
            ></option>
          </select>
        </label>
      </div>
      <p class="muted small">
        ${spokenLabel(
          'Con un sensore le temperature arrivano da sole. Lo stesso indirizzo può servire due macchinari, con canali diversi.',
          'With a sensor the temperatures come by themselves. One address can serve two fridges, on different channels.',
        )}
      </p>
    </fieldset>
    <div class="toolbar">
      <button id="btn-save-macchinario" type="submit" class="btn">
        <span id="loc-mac-adds">${label('opt_salva_conf')}</span>
        <span id="loc-mac-changes" class="hidden"></span>
      </button>
      <button id="btn-cancel-macchinario" type="button" class="btn btn-quiet hidden" @click=${endEditing}>
        ${label('js_annulla_btn')}
      </button>
    </div>
  </form>
`;

/** The machine that the form changes, or `null` for a new one. */
const edited = perStore<ListedEquipment | null>(() => null);

/** The chosen type, or the machine's own type if the dropdown does not offer it, such as a fryer in a vehicle. */
const typeChosen = () => (field('loc-mac-type').value || edited.value?.type || 'freddo') as EquipmentType;
export const editingMachineId = () => edited.value?.id ?? null;

/** What the form shows for each equipment type. `min` and `max` contain a caption and an example value. */
const formsOfTypes = (): Record<
  EquipmentType,
  { min?: [string, string]; max?: [string, string]; photo?: true; locked?: true }
> => ({
  freddo: { min: ['Min °C', '-25'], max: ['Max °C', '-18'], photo: true, locked: true },
  caldo: { photo: true },
  olio: {
    max: [spoken('Limite Max Polari (%)', 'Max. polar compounds (%)'), example(25)],
    photo: true,
    locked: true,
  },
  spa: { min: ['Temp. Min °C', example(26)], max: ['Temp. Max °C', example(30)] },
  ambiente: { min: ['Temp. Min °C', example(10)], max: ['Temp. Max °C', example(25)], photo: true },
});

const example = (value: number) => `${spoken('Es.', 'E.g.')} ${value}`;

/** Adapts the equipment form to the chosen type of equipment. */
export function toggleMachineTypeUI() {
  const type = typeChosen();
  const form = formsOfTypes()[type];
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

/** Opens a machine in the form. It is found by its ID, as two machines may have the same name. */
export function editMacchinario(id: string) {
  const equipment = equipmentRecords.value?.find((one) => one.id === id);
  if (!equipment) return;
  edited.value = equipment;
  goToForm(element('loc-mac-form')!);
}

/** Resets the form for new equipment. */
export function endEditing() {
  edited.value = null;
}

/** Fills the form when the user opens a machine, and clears it when the user leaves the store. */
export function followEdited() {
  edited.whenSet(fillForm);
  whenStoreIsLeft(() => {
    emptyFields(element('loc-mac-form')!);
    fillForm(null);
    // Clear the equipment type too, as the next store may not offer it.
    field('loc-mac-type').value = '';
  });
  // Closes the form of a machine that was deleted, here or on another device.
  equipmentRecords.whenSet((records) => {
    const isGone = edited.value && records && !records.some(({ id }) => id === edited.value?.id);
    if (isGone) edited.value = null;
  });
}

/** The form keeps the values of these fields for the next new machine: the machines of a store are often alike. */
const KEPT_FIELDS = ['loc-mac-type', 'loc-mac-photo', 'loc-mac-locked', 'loc-mac-probe'];

/** Fills the form, or resets it for new equipment. */
function fillForm(equipment: ListedEquipment | null) {
  emptyFields(element('loc-mac-form')!, equipment ? [] : KEPT_FIELDS);
  if (equipment) {
    field('loc-mac-type').value = equipment.type;
    field('loc-mac-photo').value = equipment.photoRule;
    field('loc-mac-probe').value = equipment.iot_probe;
    field('loc-mac-locked').checked = equipment.locked;
  } else if (!field('loc-mac-type').value) field<HTMLSelectElement>('loc-mac-type').selectedIndex = 0;
  const { name, min, max, iot_id, umidita_max, lux_max } = equipment ?? {};
  const pool = POOL_FIELDS.map(([limit]) => [limit, (equipment ?? POOL_LIMITS)[limit]]);
  const typed = {
    name,
    min,
    max,
    iot: iot_id,
    umidita: umidita_max,
    lux: lux_max,
    ...Object.fromEntries(pool),
  };
  for (const [id, value] of Object.entries(typed))
    field(`loc-mac-${id}`).value = typeof value === 'number' ? limitText(value) : String(value ?? '');
  toggleMachineTypeUI();
  updateButton();
}

function updateButton() {
  const equipment = edited.value;
  write('loc-mac-changes', `💾 ${spoken('Salva Modifiche', 'Save changes')}: ${equipment?.name}`);
  show('loc-mac-changes', equipment !== null);
  show('loc-mac-adds', equipment === null);
  show('btn-cancel-macchinario', equipment !== null);
}

/** Saves the form: as new equipment, or into the record that is being changed. */
export async function addLocaleMachine() {
  const store = openStore();
  if (!store || !equipmentRecords.value) {
    await showCustomAlert(
      spoken(html`Attendi caricamento...`, html`Still loading...`),
      spoken('Caricamento', 'Loading'),
    );
    return;
  }
  if (isMistyped(...LIMITS.map((limit) => `loc-mac-${limit}`))) return;
  const equipment = typedEquipment();
  const missing = missingField(equipment);
  if (missing) {
    await showCustomAlert(html`${missing}`, text('js_dati_mancanti'));
    return;
  }
  if (hasReversedLimits(equipment)) {
    await showCustomAlert(
      spoken(html`Il minimo non può superare il massimo.`, html`The minimum cannot be above the maximum.`),
    );
    return;
  }
  const changed = edited.value;
  if (equipment.name !== changed?.name && isNameInUse(equipment.name, changed?.id)) {
    await showCustomAlert(nameInUse(equipment.name));
    return;
  }
  if (hasImplausibleLimits(equipment) && !(await confirmLimits(equipment)))
    return field('loc-mac-max').focus();
  const saved = await saveForm('btn-save-macchinario', {
    write: () => (changed ? saveChanges(store, changed, equipment) : addEquipment(store, equipment)),
    // If the user has opened another machine or store meanwhile, leave the form as it is.
    empty() {
      if (openStore() === store && edited.value === changed) edited.value = null;
    },
    failed: (error) => showFailure(spoken('Errore: ', 'Error: '), error),
  });
  // If the user has opened another machine during the save, the button must show its name now.
  updateButton();
  if (!saved) return;
  const outcome = changed
    ? spoken('✅ Attrezzatura modificata con successo!', '✅ Equipment updated!')
    : spoken('✅ Attrezzatura aggiunta!', '✅ Equipment added!');
  await showCustomAlert(html`${outcome}`, text('js_successo'));
}

export const nameInUse = (name: string) =>
  spoken(
    html`Un altro macchinario in uso si chiama già "${name}", e il personale ne misurerebbe uno solo. Scegli un altro nome.`,
    html`Another machine in use is called "${name}" already, and the staff would measure only one of them. Choose another name.`,
  );

/**
 * Saves a changed machine. Its new name also goes into the checklists, unless another machine in use still has the old
 * one.
 */
function saveChanges(store: string, changed: ListedEquipment, equipment: Typed) {
  const changes = changesOf(equipment, changed);
  return equipment.name !== changed.name && !isNameInUse(changed.name, changed.id)
    ? renameEquipment(store, changed, { ...changes, name: equipment.name })
    : changeEquipment(store, changed.id, changes, changed);
}

type Typed = Partial<Equipment> & Pick<Equipment, 'name' | 'type'>;

/** Reads the form. Limits in hidden fields are ignored: they were typed for another type. */
function typedEquipment(): Typed {
  const type = typeChosen();
  const form = formsOfTypes()[type];
  const number = (name: string) => typedNumber(field(`loc-mac-${name}`).value);
  return {
    type,
    name: field('loc-mac-name').value.trim(),
    min: form.min ? number('min') : null,
    max: form.max ? number('max') : null,
    locked: form.locked === true && field('loc-mac-locked').checked,
    photoRule: form.photo ? (field('loc-mac-photo').value as PhotoRule) : 'NONE',
    iot_id: field('loc-mac-iot').value.trim().toUpperCase() || null,
    iot_probe: field('loc-mac-probe').value as Equipment['iot_probe'],
    ...(type === 'spa' &&
      Object.fromEntries(POOL_FIELDS.map(([limit]) => [limit, number(limit) ?? POOL_LIMITS[limit]]))),
    ...(type === 'ambiente' && { umidita_max: number('umidita'), lux_max: number('lux') }),
  };
}

function missingField({ name, type, min, max }: Typed) {
  if (!name) return spoken("Inserisci il Nome dell'attrezzatura.", 'Enter the name of the equipment.');
  if (type !== 'caldo' && type !== 'ambiente' && max === null)
    return spoken('Limite Max obbligatorio per questa attrezzatura.', 'This equipment needs a max limit.');
  if ((type === 'freddo' || type === 'spa') && min === null)
    return spoken('Inserisci la temperatura Minima.', 'Enter the minimum temperature.');
  return undefined;
}

const hasReversedLimits = ({ min, max, minCloro, maxCloro, minPh, maxPh }: Typed) =>
  [
    [min, max],
    [minCloro, maxCloro],
    [minPh, maxPh],
  ].some(([lowest, highest]) => lowest != null && highest != null && lowest > highest);

/** The largest plausible difference between a fridge's lowest and highest temperature limit, in °C. */
const MAX_FRIDGE_RANGE = 25;
const WARM = 10;

/** The highest plausible limits: for oil in %, for pool water in °C, and for a pool's chlorine and pH. */
const MAX_OIL_LIMIT = 40;
const MAX_POOL_TEMPERATURE = 45;
const MAX_POOL_VALUE = 10;

/**
 * Detects limits that probably lack a minus or a decimal point, such as -25 to 18 °C for a freezer, or a pH up to 75.
 * With such limits, dangerous readings would count as compliant.
 */
function hasImplausibleLimits({ type, min, max, maxCloro, maxPh }: Typed) {
  if (type === 'olio') return max! > MAX_OIL_LIMIT;
  if (type === 'spa')
    return max! > MAX_POOL_TEMPERATURE || maxCloro! > MAX_POOL_VALUE || maxPh! > MAX_POOL_VALUE;
  return (
    type === 'freddo' &&
    min != null &&
    max != null &&
    min < WARM &&
    max > WARM &&
    max - min > MAX_FRIDGE_RANGE
  );
}

function confirmLimits(equipment: Typed) {
  const limits = html`<b>${allLimitsText(equipment as Equipment)}</b>`;
  return showCustomConfirm(
    spoken(
      html`Con questi limiti (${limits}) anche valori pericolosi sarebbero conformi. Sono giusti?`,
      html`With these limits (${limits}) even dangerous values would be compliant. Are they right?`,
    ),
    text('js_attenzione'),
  );
}
