import { storeNow } from '../ground/clock';
import { element } from '../ground/page';
import { openStore, perStore, stay } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { drawPicture, within } from '../shell/pictures';
import { save } from '../shell/saving';
import { addCleaning, DONE_IN_TIME } from './cleaning-record';
import type { CleaningTask } from './plan-record';

/** The open store's tasks, as last read for the board. */
export const boardPlan = perStore<CleaningTask[]>(() => []);

/** The ID of the task that waits for its photo. */
export const MCS_CAMERA_TASK_ID = perStore<string | null>(() => null);

const taskOf = (id: string | null) => boardPlan.value.find((task) => task.id === id);

/** Records a task as done, after a confirmation and, if required, a photo. */
export async function startPulizia(id: string) {
  const here = stay;
  const task = taskOf(id);
  if (!task) return;
  const question = richText('js_mcs_conf_completato', { task: task.nome });
  if (!(await showCustomConfirm(question, text('js_mcs_conf_pulizia_titolo'), '🧼')) || here !== stay) return;
  if (!task.fotoObbligatoria) return savePuliziaLog(task);
  MCS_CAMERA_TASK_ID.value = id;
  element('mcs-camera-input')!.click();
}

/** Records the task that waits for its photo. */
export async function handleMcsCameraCapture({ target }: Event) {
  const here = stay;
  const input = target as HTMLInputElement;
  const photo = input.files?.[0];
  // Empty the field: otherwise, the user could not choose the same photo again.
  input.value = '';
  const task = taskOf(MCS_CAMERA_TASK_ID.value);
  if (!photo || !task) return;
  MCS_CAMERA_TASK_ID.value = null;
  try {
    const proof = await proofFrom(photo);
    if (here === stay) await savePuliziaLog(task, proof);
  } catch (error) {
    showFailure(text('js_errore'), error);
  }
}

/** Scales the photo down: it is stored in the record, which is limited to 1 MB. */
const proofFrom = async (photo: Blob) =>
  (await drawPicture(photo, within(800), 'image/jpeg')).toDataURL('image/jpeg', 0.6);

export async function savePuliziaLog(task: CleaningTask, foto: string | null = null) {
  const store = openStore();
  if (!store) return;
  const record = {
    locale: store,
    taskId: task.id,
    taskNome: task.nome,
    zona: task.zona,
    timestamp: storeNow().getTime(),
    foto,
    esito: DONE_IN_TIME,
  };
  const saving = save({
    write: () => addCleaning(record),
    failed: () => showCustomAlert(text('js_mcs_err_firma'), text('js_errore'), '❌'),
  });
  if (await whileBusy(saving, text('js_mcs_reg_in_corso'), text('js_salvataggio')))
    await showCustomAlert(
      richText('js_mcs_ottimo_lavoro', { task: task.nome }),
      text('js_mcs_pulizia_completata'),
      '🧼',
    );
}
