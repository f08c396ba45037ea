import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { release } from '../ground/listeners';
import { element } from '../ground/page';
import { openStore, perStore, stay } from '../ground/state';
import { filledText, type TextKey, text } from '../shell/dictionary';
import { safely } from '../shell/listed';
import { followLatest, type ListedCleaning } from './cleaning-record';
import { weekdayOf } from './due';
import { type CleaningTask, readPlan } from './plan-record';
import { weekdayName } from './plan-texts';
import { boardPlan, startPulizia } from './recording';
import { type JudgedTask, judgeTasks } from './task-status';

/**
 * The open store's cleaning records, newest first. `null` means unknown: an empty list would make all tasks seem
 * undone.
 */
export const CURRENT_PULIZIE_LOGS = perStore<ListedCleaning[] | null>(() => null);

const show = (content: unknown) => render(content, element('pulizie-dashboard-container')!);

/**
 * Shows the open store's tasks, and listens to their records. Returns `true` if there are tasks, and the store is still
 * open.
 */
export async function openBoard(): Promise<boolean> {
  const store = openStore();
  const here = stay;
  if (!store) return false;
  // Until the current tasks have been read, show those that were read last, if any.
  processMcsKanban();
  const tasks = await readPlan(store).catch((error) => console.warn(error));
  if (here !== stay) return false;
  boardPlan.value = tasks ?? [];
  if (!tasks?.length) {
    release('_pulizieUnsubscribe');
    showInstead(tasks ? nothingPlanned() : notRead());
    return false;
  }
  followLatest(
    '_pulizieUnsubscribe',
    store,
    (records) => {
      CURRENT_PULIZIE_LOGS.value = records;
      processMcsKanban();
    },
    () => showInstead(notRead()),
  );
  return true;
}

function showInstead(reason: TemplateResult) {
  CURRENT_PULIZIE_LOGS.value = null;
  show(reason);
}

const notRead = () => html`<p class="notice bad">${text('js_mcs_err_download_reg')}</p>`;

const nothingPlanned = () => html`
  <p class="empty">
    😴 <strong>${text('js_mcs_nessuna_pulizia')}</strong><br />
    ${text('js_mcs_admin_no_task')}
  </p>
`;

interface Column {
  status: JudgedTask['status'];
  heading: TextKey;
  sign: string;
  hint?: TextKey;
  /** Text for an empty column of the cleaning board. Without it, the column is hidden while it has no tasks. */
  none?: TextKey;
}

const COLUMNS: Column[] = [
  { status: 'late', sign: '🚨', heading: 'js_mcs_in_ritardo' },
  { status: 'todo', sign: '🟡', heading: 'js_mcs_da_fare_oggi', none: 'js_mcs_niente_oggi' },
  {
    status: 'upcoming',
    sign: '🗓️',
    heading: 'js_mcs_prossimi_3_giorni',
    hint: 'js_mcs_tempo_libero',
    none: 'js_mcs_niente_prossimi',
  },
  { status: 'done', sign: '✅', heading: 'js_mcs_completate_oggi', none: 'js_mcs_inizia_lavorare' },
];

/** Draws the cleaning board: the tasks in columns, by their current status. */
export function processMcsKanban() {
  const records = CURRENT_PULIZIE_LOGS.value;
  if (!records) return show(html`<p class="empty">📡 ${text('js_mcs_sync_in_corso')}</p>`);
  const tasks = judgeTasks(boardPlan.value, records);
  show(html`
    <div class="cleaning-board">
      ${COLUMNS.map((column) =>
        columnOf(
          column,
          tasks.filter(({ status }) => status === column.status),
        ),
      )}
    </div>
  `);
}

const columnOf = ({ status, sign, heading, hint, none }: Column, tasks: JudgedTask[]) =>
  tasks.length || none
    ? html`
        <section class="cleaning-column" data-status=${status}>
          <h2>${sign} ${text(heading)} <span class="chip">${tasks.length}</span></h2>
          ${hint && tasks.length ? html`<p class="muted small">${text(hint)}</p>` : nothing}
          ${
            tasks.length
              ? html`<ul>${repeat(tasks, ({ task }) => task.id, safely(generateTaskCard))}</ul>`
              : html`<p class="muted">${text(none!)}</p>`
          }
        </section>
      `
    : nothing;

const ICONS = { late: '🚨', todo: '🧹', upcoming: '⏰', done: '✅' };

export function generateTaskCard(judged: JudgedTask) {
  const { task, status } = judged;
  return html`
    <li>
      <p class="cleaning-zone">
        <span>📍 ${task.zona}</span>
        ${task.fotoObbligatoria ? html`<span class="chip">📸 ${text('js_mcs_foto_req')}</span>` : nothing}
      </p>
      <strong>${ICONS[status]} ${task.nome}</strong>
      ${judged.status === 'upcoming' ? html`<p>${text('js_mcs_prevista')} <b>${dayText(judged)}</b></p>` : nothing}
      ${status === 'done' ? html`<p>${text('js_mcs_fatto_da')} <b>${doneBy(judged)}</b></p>` : recordButton(task, status)}
    </li>
  `;
}

function dayText({ days, date }: { days: number; date: string }) {
  if (days === 1) return text('js_mcs_domani');
  if (days === 2) return text('js_mcs_dopodomani');
  return filledText('js_mcs_tra_3_giorni', { giorno: weekdayName(weekdayOf(date)) });
}

/** Returns who did the task today, or "Staff" if it was done earlier in its week or month. */
const doneBy = ({ last, isDoneToday }: JudgedTask) => (last && isDoneToday ? last.operatore : 'Staff');

const BUTTONS = {
  late: { look: 'btn btn-danger', words: 'js_mcs_btn_esegui_ora' },
  todo: { look: 'btn', words: 'js_mcs_btn_esegui' },
  upcoming: { look: 'btn btn-quiet', words: 'js_mcs_btn_anticipa' },
} as const;

const recordButton = ({ id, nome }: CleaningTask, status: keyof typeof BUTTONS) => {
  const { look, words } = BUTTONS[status];
  return html`
    <button type="button" class=${look} aria-label="${text(words)}: ${nome}" @click=${() => startPulizia(id)}>
      ${text(words)}
    </button>
  `;
};
