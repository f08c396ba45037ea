import { html, nothing, render } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { storeNow } from '../ground/clock';
import { latestOnly } from '../ground/latest';
import { element, emptyFields, field, refill, show, write } from '../ground/page';
import { openStore, perStore, stay, whenStoreIsLeft } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, richText, spoken, spokenLabel, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { addUnsavedCheck } from '../shell/unsaved';
import { printMcsBlankSchedule } from './monthly-sheet';
import {
  type CleaningPlan,
  type CleaningTask,
  changePlan,
  type Frequency,
  followPlan,
  isPlanned,
  type NewTask,
  type StoredTask,
  withoutTask,
  withTask,
} from './plan-record';
import { DAYS_OFFERED, frequencies, frequencyText } from './plan-texts';

/** The card for the cleaning plan in a store's settings. */
export const planCard = html`
  <p class="muted small">
    ${spokenLabel(
      'Imposta le mansioni di pulizia, i reparti e le scadenze cicliche.',
      'Set the cleaning tasks, their areas and how often they are due.',
    )}
  </p>
  ${listThenForm({
    list: html`
      <h4>${spokenLabel('Lista Pulizie Programmate', 'Scheduled Cleaning')}</h4>
      <div id="mcs-tasks-list" class="stack"></div>
    `,
    add: label('opt_btn_agg_cal_testo'),
    form: html`
      <form class="stack" @submit=${addMcsTask}>
        <label class="field">
          ${spokenLabel('Nome Mansione *', 'Task Name *')}
          <input id="mcs-new-name" type="text" autocomplete="off" />
        </label>
        <label class="field">
          ${spokenLabel('Zona / Reparto *', 'Area / Department *')}
          <input id="mcs-new-zona" type="text" autocomplete="off" list="mcs-zones" />
        </label>
        <datalist id="mcs-zones"></datalist>
        <div class="pair">
          <label class="field">
            ${spokenLabel('Frequenza', 'Frequency')}
            <select id="mcs-new-freq" @change=${toggleMcsFreqUI}></select>
          </label>
          <label id="mcs-freq-detail-container" class="field hidden">
            <span id="mcs-lbl-detail"></span>
            <select id="mcs-new-freq-detail"></select>
          </label>
        </div>
        <label class="switch">
          <span>
            📸 ${label('js_mcs_foto_obbligatoria')}
            <small>${spokenLabel('Richiedi prova fotografica a fine pulizia.', 'Ask for a photo as proof of the work.')}</small>
          </span>
          <input id="mcs-new-photo" type="checkbox" />
        </label>
        <button id="btn-add-mcs-task" type="submit" class="btn">
          <span class="sign">➕</span> ${label('opt_btn_agg_cal_testo')}
          <span class="when-saved">✅ ${label('js_mcs_salvato')}</span>
        </button>
      </form>
    `,
  })}
`;

/** The plan of the store that is being configured. */
export const LOCAL_MCS_CONFIG = perStore<CleaningPlan>(() => ({ tasks: [] }));

/** Tasks that could not be saved. They are saved together with the next one, or when the user tries again. */
const unsaved = perStore<NewTask[]>(() => []);

/** Listens to the plan of the open store, as long as it stays open. */
export function loadMcsAdminConfig() {
  const store = openStore();
  if (!store) return;
  prepareForm();
  render(html`<p class="empty">${text('js_mcs_caricamento_cal')}</p>`, element('mcs-tasks-list')!);
  followPlan('unsubMcsAdminConf', store, (tasks) => {
    LOCAL_MCS_CONFIG.value = { tasks };
    // A task may have been saved although the server's answer was lost.
    unsaved.value = unsaved.value.filter((task) => !isPlanned(tasks, task));
  });
}

/** Sets the form's examples and options, in the language of the interface. */
function prepareForm() {
  field('mcs-new-name').placeholder = spoken(
    'Es. Sgrassatura Cappa / Igienizzazione Griglie',
    'E.g. Degrease the hood',
  );
  field('mcs-new-zona').placeholder = spoken('Es. Cucina', 'E.g. Kitchen');
  const zones = spoken(
    ['Cucina', 'Sala', 'Bagni', 'Magazzino', 'Esterno', 'Bancone Bar'],
    ['Kitchen', 'Dining Room', 'Toilets', 'Storeroom', 'Outside', 'Bar Counter'],
  );
  element('mcs-zones')!.replaceChildren(...zones.map((zone) => new Option(zone)));
  refill('mcs-new-freq', frequencies());
  toggleMcsFreqUI();
}

/** Asks for the day of a weekly or a monthly task. */
export function toggleMcsFreqUI() {
  const offered = DAYS_OFFERED[field('mcs-new-freq').value as Frequency];
  show('mcs-freq-detail-container', offered !== null);
  if (!offered) return;
  write('mcs-lbl-detail', text(offered.caption));
  refill('mcs-new-freq-detail', offered.days(), '');
}

export function showPlan() {
  // Reset the form: otherwise the next store's tasks would keep the photo option of this one.
  whenStoreIsLeft(() => field('mcs-new-name').form!.reset());
  LOCAL_MCS_CONFIG.whenSet(renderMcsAdminConfig);
  unsaved.whenSet(renderMcsAdminConfig);
  addUnsavedCheck(() => unsaved.value.length > 0);
}

/** Shows the plan by zones, each with its tasks in the order in which they were added. */
export function renderMcsAdminConfig() {
  const { tasks } = LOCAL_MCS_CONFIG.value;
  render([unsavedTasks(), plannedTasks(tasks)], element('mcs-tasks-list')!);
}

function unsavedTasks() {
  const tasks = unsaved.value;
  if (!tasks.length) return nothing;
  return html`
    <div class="notice warn toolbar">
      <span class="push">${spoken('Non ancora salvate:', 'Not saved yet:')} <strong>${namesOf(tasks)}</strong></span>
      <button type="button" class="btn btn-quiet" @click=${() => addTasks(tasks)}>
        ${spoken('Riprova', 'Try again')}
      </button>
    </div>
  `;
}

const namesOf = (tasks: NewTask[]) => tasks.map(({ nome }) => nome).join(', ');

function plannedTasks(tasks: CleaningTask[]) {
  const zones = [...new Set(tasks.map(({ zona }) => zona))].sort();
  return tasks.length
    ? html`
          <button type="button" class="btn btn-quiet" @click=${() => printMcsBlankSchedule(tasks)}>
            🖨️ ${text('js_mcs_stampa_cartacea')}
          </button>
          ${zones.map(zoneOf)}
        `
    : html`<p class="empty">${text('js_mcs_nessuna_mansione_conf')}</p>`;
}

const zoneOf = (zone: string) => html`
  <section class="plan-zone">
    <h5>📍 ${text('js_mcs_zona')}: ${zone}</h5>
    <ul class="list">
      ${LOCAL_MCS_CONFIG.value.tasks.map((task, position) => (task.zona === zone ? row(task, position) : nothing))}
    </ul>
  </section>
`;

function row(task: CleaningTask, position: number) {
  const frequency = frequencyText(task);
  return html`
    <li class="plan-task">
      <span class="push">
        <strong>${task.nome}</strong>
        ${task.fotoObbligatoria ? html`<span title=${text('js_mcs_foto_obbligatoria')}>📸</span>` : nothing}
        ${frequency ? html`<span class="chip">${frequency}</span>` : nothing}
      </span>
      ${rowButton('🗑️', text('js_elimina_btn'), task.nome, () => deleteMcsTask(position))}
    </li>
  `;
}

/** Fields that keep their values after a task is added, since the next one is often in the same zone. */
const KEPT_FIELDS = ['mcs-new-zona', 'mcs-new-freq', 'mcs-new-freq-detail', 'mcs-new-photo'];

/** For this long after a task was added, in ms, a tap without a new name is ignored: it is probably a double tap. */
const DOUBLE_TAP = 500;
let lastAdded = Number.NEGATIVE_INFINITY;

/** Adds a task. The next one of the same zone can be typed at once. */
export async function addMcsTask() {
  const name = field('mcs-new-name');
  const nome = name.value.trim();
  if (!openStore()) return;
  if (!nome && performance.now() - lastAdded < DOUBLE_TAP) return;
  if (!nome) return showCustomAlert(text('js_mcs_err_nome_mansione'), text('js_dati_mancanti'));

  const frequenza = field('mcs-new-freq').value as Frequency;
  const task = {
    nome,
    zona: field('mcs-new-zona').value.trim() || text('js_mcs_generico'),
    frequenza,
    dettaglioGiorno: DAYS_OFFERED[frequenza] ? field('mcs-new-freq-detail').value : null,
    fotoObbligatoria: field('mcs-new-photo').checked,
    creatoIl: storeNow().getTime(),
  };
  emptyFields(name.form!, KEPT_FIELDS);
  name.focus();
  lastAdded = performance.now();
  await addTasks([...unsaved.value, task]);
}

/** Saves new tasks. Those that cannot be saved go to `unsaved`, so that the user need not type them again. */
async function addTasks(tasks: NewTask[]) {
  const here = stay;
  unsaved.value = unsaved.value.filter((task) => !tasks.includes(task));
  const added = await saveMcsConfig((stored) => tasks.reduce(withTask, stored), namesOf(tasks));
  if (!added && here === stay) unsaved.value = [...unsaved.value, ...tasks];
}

/** Removes a task after the user confirms. Reports an error if a colleague has removed the task meanwhile. */
export async function deleteMcsTask(position: number) {
  const store = openStore();
  const task = LOCAL_MCS_CONFIG.value.tasks[position];
  if (!task) return;
  const question = richText('js_mcs_conf_elimina', { task: task.nome });
  if (!(await showCustomConfirm(question, text('js_mcs_conf_elimina_titolo'), '🗑️'))) return;
  if (openStore() !== store) return;
  await saveMcsConfig((stored) => {
    const left = withoutTask(stored, task);
    if (!left) throw new Error(spoken('Non è più nel calendario.', 'It is no longer in the schedule.'));
    return left;
  }, task.nome);
}

/**
 * Changes the open store's cleaning plan, and shows whether this worked. The error message contains `about`, which
 * names the tasks.
 */
export async function saveMcsConfig(
  change: (tasks: StoredTask[]) => StoredTask[],
  about: string,
): Promise<boolean> {
  const store = openStore();
  if (!store) return false;
  const saved = await save({
    write: () => changePlan(store, change),
    failed: (error) =>
      showFailure(`${text('js_errore_salvataggio')}${about}. `, error, text('js_errore'), '❌'),
  });
  if (saved) showSaved();
  return saved;
}

const SAVED_DISPLAY_TIME = 1500;
const nextSave = latestOnly();

function showSaved() {
  const { dataset } = element('btn-add-mcs-task')!;
  const isLatest = nextSave();
  dataset.saved = '';
  setTimeout(() => isLatest() && delete dataset.saved, SAVED_DISPLAY_TIME);
}
