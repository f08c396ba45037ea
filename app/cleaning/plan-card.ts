import { html, nothing, render } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { element, field, refill, show, write } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, richText, spoken, spokenLabel, text } from '../shell/dictionary';
import { reportId } from '../shell/print';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { without } from '../workflow/list-changes';
import { printMcsBlankSchedule } from './monthly-sheet';
import { type CleaningPlan, type CleaningTask, changePlan, type Frequency, followPlan } from './plan-record';
import { daysOfMonth, frequencies, frequencyText, weekdays } from './plan-texts';

/** The card of a store's configuration in which its cleaning is planned. */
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

/** Follows the plan of the open store, for as long as it stays open. */
export function loadMcsAdminConfig() {
  const store = openStore();
  if (!store) return;
  prepareForm();
  render(html`<p class="empty">${text('js_mcs_caricamento_cal')}</p>`, element('mcs-tasks-list')!);
  followPlan('unsubMcsAdminConf', store, (tasks) => {
    LOCAL_MCS_CONFIG.value = { tasks };
  });
}

/** What the form offers, in the language of the interface. */
function prepareForm() {
  field('mcs-new-name').placeholder = spoken(
    'Es. Sgrassatura Cappa / Igienizzazione Griglie',
    'E.g. Degrease the hood / Sanitise the grills',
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
  const frequency = field('mcs-new-freq').value as Frequency;
  const isWeekly = frequency === 'settimanale';
  show('mcs-freq-detail-container', isWeekly || frequency === 'mensile');
  write('mcs-lbl-detail', text(isWeekly ? 'js_mcs_giorno_settimana' : 'js_mcs_giorno_mese'));
  refill('mcs-new-freq-detail', isWeekly ? weekdays() : daysOfMonth(), '');
}

/** Shows the plan by zones; within one, the tasks stand in the order in which they were added. */
export function renderMcsAdminConfig() {
  const { tasks } = LOCAL_MCS_CONFIG.value;
  const zones = [...new Set(tasks.map(({ zona }) => zona))].sort();
  render(
    tasks.length
      ? html`
          <button type="button" class="btn btn-quiet" @click=${() => printMcsBlankSchedule(tasks)}>
            🖨️ ${text('js_mcs_stampa_cartacea')}
          </button>
          ${zones.map(zoneOf)}
        `
      : html`<p class="empty">${text('js_mcs_nessuna_mansione_conf')}</p>`,
    element('mcs-tasks-list')!,
  );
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

/** Adds a task. The next one of the same zone can be typed at once. */
export async function addMcsTask() {
  const store = openStore();
  const name = field('mcs-new-name');
  const nome = name.value.trim();
  if (!store) return;
  if (!nome) return showCustomAlert(text('js_mcs_err_nome_mansione'), text('js_dati_mancanti'));

  const frequenza = field('mcs-new-freq').value as Frequency;
  const hasDay = frequenza === 'settimanale' || frequenza === 'mensile';
  const task = {
    nome,
    zona: field('mcs-new-zona').value.trim() || text('js_mcs_generico'),
    frequenza,
    dettaglioGiorno: hasDay ? field('mcs-new-freq-detail').value : null,
    fotoObbligatoria: field('mcs-new-photo').checked,
    creatoIl: Date.now(),
  };
  name.value = '';
  name.focus();
  const added = await saveMcsConfig((tasks) => [...tasks, { id: freeId(tasks, task.creatoIl), ...task }]);
  // Nobody has to type it a second time.
  if (!added && openStore() === store) name.value ||= nome;
}

/** Two people may add a task in the same moment; whoever cleans must not record both. */
function freeId(tasks: CleaningTask[], moment: number): string {
  const id = reportId('MCS_', moment);
  return tasks.some((task) => task.id === id) ? freeId(tasks, moment + 1) : id;
}

/** Removes a task, after a question. Meanwhile a colleague may have changed the plan. */
export async function deleteMcsTask(position: number) {
  const store = openStore();
  const task = LOCAL_MCS_CONFIG.value.tasks[position];
  if (!task) return;
  const question = richText('js_mcs_conf_elimina', { task: task.nome });
  if (!(await showCustomConfirm(question, text('js_mcs_conf_elimina_titolo'), '🗑️'))) return;
  if (openStore() === store) await saveMcsConfig((tasks) => without(tasks, task, position));
}

/** Changes the plan of the open store, and says on the button that it has worked. */
export async function saveMcsConfig(change: (tasks: CleaningTask[]) => CleaningTask[]): Promise<boolean> {
  const store = openStore();
  if (!store) return false;
  const saved = await save({
    write: () => changePlan(store, change),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error, text('js_errore'), '❌'),
  });
  if (saved) showSaved();
  return saved;
}

const AT_A_GLANCE = 1500;
let saves = 0;

function showSaved() {
  const { dataset } = element('btn-add-mcs-task')!;
  const mine = ++saves;
  dataset.saved = '';
  setTimeout(() => mine === saves && delete dataset.saved, AT_A_GLANCE);
}
