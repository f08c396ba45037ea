import { html } from 'lit-html';
import { setMode } from '../../frame/screens';
import { storeNow } from '../../ground/clock';
import { auth } from '../../ground/cloud';
import { operations } from '../../ground/operations';
import { isDisplayed } from '../../ground/page';
import { openStore, stay } from '../../ground/state';
import { JUST_MEASURED_MACHINES, waitingPhase } from '../../readings/just-measured';
import { showCustomAlert, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { addCompleted, dayOfOpened, forgetCompleted } from '../completed-today';
import { phaseName } from '../phase-texts';
import { isSignedLate } from '../phases';
import { recentRecords } from '../recent-records';
import { CONFIG_FASI } from '../schedule-record';
import { workingDay } from '../working-day';
import { deleteDraft, hasDraft, saveDraft } from './draft';
import type { OpenPhase } from './open-phase';
import { changeOpenPhase, openPhase, setPhaseLocked } from './opened-phase';
import { minibarProducts } from './phase-sources';
import { type Missing, missingIn } from './signature';
import { AlreadySigned, signPhase, signRoom } from './signing-record';
import { isDone, openWith, showAlreadySigned } from './start-workflow';

/** Signs the open phase if nothing is missing. */
export async function saveWorkflow() {
  const open = openPhase.value;
  if (!open || open.isBeingSigned) return;
  const signer = auth.currentUser;
  if (!signer) return showCustomAlert(text('js_err_no_utente'), text('js_errore'));
  const now = storeNow();
  if (dayOfOpened(open, now) !== open.day) return reopenForToday(open);
  if (isSignedElsewhere(open)) {
    // The phase is done, so its draft is useless.
    deleteDraft(open, open.record);
    close(open);
    return showAlreadySigned();
  }
  const missing = missingIn(open);
  changeOpenPhase({ isTried: true });
  if (missing) return showMissing(missing);

  setPhaseLocked(open, true);
  const mine = stay;
  const schedule = CONFIG_FASI.value;
  const saved = await save({
    button: 'btn-save-workflow',
    says: text('js_firma_corso'),
    write: () =>
      open.minibar
        ? signRoom(open, schedule, signer, now, minibarProducts(open.phase))
        : signPhase(open, schedule, signer, now),
    failed: (error) => {
      restoreDraft(open);
      if (error instanceof AlreadySigned) return showAlreadySigned();
      const isOpen = openPhase.value?.record === open.record;
      return showFailure(isOpen ? text('js_errore') : refusalText(open), error, text('js_errore'), '❌');
    },
  });
  if (!saved) return setPhaseLocked(open, false);

  deleteDraft(open, open.record);
  if (mine !== stay) return;
  leave(open);
  const words = isSignedLate(open.phase, open.day, schedule, now)
    ? html`⚠️ ${text('js_salvato_ritardo')}`
    : html`✅ ${text('js_completato_escl')}`;
  await showPassingAlert(words, text('js_successo'), '📝');
}

/**
 * Whether the phase was already signed in another tab or on another device. In a hotel room, other devices do not
 * count, as each device signs its own minibar check.
 */
const isSignedElsewhere = (open: OpenPhase) =>
  recentRecords.value.has(open.record) || (!open.minibar && isDone(open));

/** Closes the open phase when its signed record arrives, for example because the user has signed it in another tab. */
export async function closeIfSigned() {
  const open = openPhase.value;
  if (!open || open.isBeingSigned || !recentRecords.value.has(open.record)) return;
  deleteDraft(open, open.record);
  leave(open);
  await showAlreadySigned();
}

/** The refusal can arrive while the user is on another screen, so it names the phase and the store. */
const refusalText = ({ store, phase, place }: OpenPhase) => {
  const what = [phaseName(phase, CONFIG_FASI.value), place, store].filter(Boolean).join(', ');
  return spoken(
    `La firma non è stata accettata (${what}). Apri di nuovo la fase e firma. `,
    `The signature was not accepted (${what}). Open the phase again and sign it. `,
  );
};

/** Returns to the home screen, with the phase marked as done. */
function leave(open: OpenPhase) {
  const { phase, day } = open;
  const here = stay;
  if (day === workingDay()) addCompleted(phase);
  JUST_MEASURED_MACHINES.value = {};
  operations.updateDashboard();
  close(open);
  setTimeout(() => here === stay && operations.checkDailyStatus(), 1000);
}

function close({ record }: OpenPhase) {
  // The user may have opened another phase, which stays open.
  if (openPhase.value?.record !== record) return;
  openPhase.value = null;
  waitingPhase.value = null;
  if (isDisplayed('mode-workflow')) setMode('dashboard');
}

/** Reopens the phase for today, if it is due now. */
async function reopenForToday(open: OpenPhase) {
  const { store, phase, place } = open;
  const since = storeNow();
  await openWith({ store, phase, place, early: false, since });
  if (openPhase.value?.since === open.since) return close(open);
  if (openPhase.value?.since !== since) return;
  const words = spoken(
    html`Questa fase era aperta da ieri. Rispondi di nuovo per oggi, e firma.`,
    html`This phase had been open since yesterday. Answer again for today, and sign.`,
  );
  await showCustomAlert(words, text('js_attenzione'));
}

/** Restores the draft of a refused offline signature, to let the user sign again. */
function restoreDraft(open: OpenPhase) {
  const { store, phase, day } = open;
  if (hasDraft(open)) return;
  saveDraft(open);
  if (openStore() === store && day === workingDay()) forgetCompleted(phase);
}

/** Shows what is missing, and focuses the first incomplete row. */
async function showMissing(missing: Missing) {
  await showCustomAlert(...alertOf(missing));
  const row = document.querySelector('#workflow-list [data-lacks]');
  row?.querySelector<HTMLElement>('[aria-invalid="true"], button')?.focus();
}

function alertOf(missing: Missing): Parameters<typeof showCustomAlert> {
  switch (missing.what) {
    case 'answer':
      return [html`⚠️ ${text('js_err_spunta_tutti')}`, text('js_check_inc')];
    case 'reason':
      return [html`⚠️ ${text('js_err_motivo')} "${missing.question}"`, text('js_check_inc')];
    case 'readings':
      return [html`⛔ ${text('js_ctrl_temp_inc')}`, text('js_attenzione')];
    case 'lots':
      return [
        spoken(
          html`⛔ Per i prodotti presenti in frigo devi inserire sia il LOTTO che la SCADENZA.`,
          html`⛔ Products in the fridge need both their BATCH and their EXPIRY.`,
        ),
        text('js_dati_mancanti'),
      ];
  }
}
