import { html } from 'lit-html';
import { companyHour, dayAfter } from '../ground/clock';
import { latestOnly } from '../ground/latest';
import { element, focusOn, hide, keepFresh, show, write } from '../ground/page';
import { readOnServer } from '../ground/reading';
import { openStore, perStore, state, stay, whenStoreIsLeft } from '../ground/state';
import { pause } from '../ground/timeouts';
import { longDayText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { beganAt, storeRecord } from '../stores/store-record';
import { recordsOf } from '../workflow/recent-records';
import { wasShut } from '../workflow/schedule-changes';
import { CONFIG_FASI } from '../workflow/schedule-record';
import { workingDay, workingHours } from '../workflow/working-day';
import { CURRENT_PULIZIE_LOGS, openBoard, processMcsKanban } from './board';
import { addCleaning, type CleaningRecord, readDay } from './cleaning-record';
import { missedOn } from './missed';
import { type CleaningTask, readPlan } from './plan-record';

/** Opens the board, and asks about tasks missed yesterday. */
export async function initPulizieUI() {
  if (await openBoard()) checkMissedDailyTasks();
}

/** A daily task that was not recorded on its day. */
type MissedTask = CleaningTask & { store: string; day: string };

/** The missed tasks about which the user is asked, one after the other. */
export const MISSED_DAILY_TASKS = perStore<MissedTask[]>(() => []);

/** The working day before the current one. */
const yesterday = () => dayAfter(workingDay(), -1);

/** The day that was last checked for missed tasks. */
const checkedDay = perStore(() => '');

/** Cancels a check for missed tasks that is still running, when another one begins or the user answers. */
const nextCheck = latestOnly();

/** Looks for daily tasks that nobody recorded yesterday, and asks about them. */
export async function checkMissedDailyTasks() {
  const store = openStore();
  if (!store) return;
  const isLatest = nextCheck();
  const here = stay;
  const day = yesterday();
  try {
    const missed = await findMissed(store, day);
    if (here !== stay || !isLatest()) return;
    checkedDay.value = day;
    MISSED_DAILY_TASKS.value = missed.map((task) => ({ ...task, store, day }));
    if (missed.length) showNextMissedTask();
  } catch (error) {
    console.info('Errore controllo task persi:', error);
  }
}

async function findMissed(store: string, day: string) {
  const hours = workingHours(day);
  const [tasks, records, found] = await Promise.all([
    readPlan(store),
    readDay(store, ...hours),
    readOnServer(storeRecord(store)),
  ]);
  const work = { phases: recordsOf(day), cleanings: records };
  if (wasShut(CONFIG_FASI.value, state.CURRENT_LOCALE_TYPE, day, work)) return [];
  const { creato_il, azzerato_il } = found.data() ?? {};
  return missedOn({
    hours,
    opened: beganAt({ creato_il }),
    reset: beganAt({ azzerato_il }),
    tasks,
    records,
  });
}

const QUESTION = 'modal-recupero-pulizie';

/**
 * Asks about a task that nobody recorded yesterday. The cleaning board below stays usable: a user who was absent
 * yesterday can leave the question for a colleague.
 */
export const missedQuestion = html`
  <div id=${QUESTION} class="hidden">
    <section class="card stack" aria-labelledby="recupero-titolo" tabindex="-1">
      <h2 id="recupero-titolo">⏰ ${label('pulizie_rec_titolo')}</h2>
      <p>${label('pulizie_rec_desc')}</p>
      <p class="notice warn">
        <strong id="recupero-task-nome"></strong><br />
        <span id="recupero-task-zona"></span><br />
        <span id="recupero-giorno"></span>
      </p>
      <p>${label('pulizie_rec_domanda')}</p>
      <button type="button" class="btn btn-done" @click=${() => resolveMissedTask('ritardo')}>
        ✅ ${label('pulizie_rec_btn_ritardo_testo')}
      </button>
      <button type="button" class="btn btn-danger" @click=${() => resolveMissedTask('mancato')}>
        <span class="sign">❌</span> ${label('pulizie_rec_btn_mancato_testo')}
      </button>
    </section>
  </div>
`;

export const hideQuestionOnLeave = () => whenStoreIsLeft(() => hide(QUESTION));

/** Hides the question about a missed cleaning task. If it had the focus, moves the focus to the board's heading. */
function hideQuestion() {
  const isAnswering = element(QUESTION)!.contains(document.activeElement);
  hide(QUESTION);
  if (isAnswering) focusOn('#mode-pulizie > h1');
}

/** Asks about the next missed task. After the last one, reloads the board. */
export function showNextMissedTask() {
  const [task] = MISSED_DAILY_TASKS.value;
  if (!task) {
    hideQuestion();
    return initPulizieUI();
  }
  write('recupero-task-nome', task.nome);
  // Show the date: a working day can end after midnight, so "yesterday" would be unclear then.
  write('recupero-giorno', `📅 ${longDayText(task.day, spoken('it', 'en'))}`);
  write('recupero-task-zona', `${text('js_mcs_lbl_zona')} ${task.zona || 'N/D'}`);
  show(QUESTION);
  element(QUESTION)!.querySelector('section')!.focus({ preventScroll: true });
}

const ANSWERS = {
  ritardo: { esito: 'js_mcs_comp_ritardo', note: 'js_mcs_nota_ritardo' },
  mancato: { esito: 'js_mcs_non_eseguito', note: 'js_mcs_nota_mancato' },
} as const;

/** Returns the record of this task and day, if a colleague has made one meanwhile. */
async function readAnswer({ id, store, day }: MissedTask) {
  const isIt = ({ taskId, timestamp }: CleaningRecord) => taskId === id && workingDay(timestamp) === day;
  const known = CURRENT_PULIZIE_LOGS.value?.find(isIt);
  if (known) return known;
  // If the server does not answer, use only the records that the board has loaded.
  const recorded = await readDay(store, ...workingHours(day)).catch(() => []);
  return recorded.find(isIt);
}

/** Records the user's answer about a missed task, dated on the day on which it was due. */
export async function resolveMissedTask(answer: keyof typeof ANSWERS) {
  const here = stay;
  const [task, ...rest] = MISSED_DAILY_TASKS.value;
  if (!task) return;
  if (task.day !== yesterday()) return restartForNewDay();
  nextCheck();
  MISSED_DAILY_TASKS.value = rest;
  hideQuestion();
  const known = await readAnswer(task);
  if (known) {
    if (here !== stay) return;
    const words = spoken(
      html`${task.nome}: ha già risposto ${known.operatore}.`,
      html`${task.nome}: ${known.operatore} has answered already.`,
    );
    await showCustomAlert(words, spoken('Già Registrata', 'Already Recorded'), 'ℹ️');
    if (here === stay) showNextMissedTask();
    return;
  }
  const { esito, note } = ANSWERS[answer];
  const saved = await save({
    write: () =>
      addCleaning({
        locale: task.store,
        taskId: task.id,
        taskNome: task.nome,
        zona: task.zona || 'N/D',
        frequenza: 'giornaliera',
        timestamp: companyHour(task.day, 24).getTime() - 60_000,
        data_str: task.day,
        foto: null,
        esito: text(esito),
        note: text(note),
      }),
    failed: () => showCustomAlert(text('js_mcs_err_rete_riprova'), text('js_errore'), '❌'),
  });
  if (here !== stay) return;
  if (!saved) {
    MISSED_DAILY_TASKS.value = [task, ...MISSED_DAILY_TASKS.value];
    return;
  }
  await pause(300);
  if (here === stay) showNextMissedTask();
}

/** Hides a question that was left open overnight, and asks about the tasks missed yesterday. */
function restartForNewDay() {
  hideQuestion();
  checkMissedDailyTasks();
}

const MINUTE = 60_000;

/**
 * Updates the open list of cleaning tasks as they become due. On a new day, asks about the tasks missed the day before.
 */
export const keepBoardCurrent = () =>
  keepFresh(
    'pulizie-dashboard-container',
    () => {
      if (!CURRENT_PULIZIE_LOGS.value) return;
      processMcsKanban();
      if (checkedDay.value !== yesterday()) restartForNewDay();
    },
    MINUTE,
  );
