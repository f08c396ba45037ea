import { html } from 'lit-html';
import { setMode } from '../../frame/screens';
import { storeNow } from '../../ground/clock';
import { auth } from '../../ground/cloud';
import { operations } from '../../ground/operations';
import { isDisplayed } from '../../ground/page';
import { openStore, stay } from '../../ground/state';
import { JUST_MEASURED_MACHINES, waitingPhase } from '../../readings/hand-off';
import { showCustomAlert, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { addCompleted, dayOfOpened, forgetCompleted } from '../completed-today';
import { phaseName } from '../phase-texts';
import { isSignedLate } from '../phases';
import { recentRecords } from '../recent-records';
import { CONFIG_FASI } from '../schedule-record';
import { workingDay } from '../working-day';
import { dropDraft, isDraftKept, keepDraft } from './draft';
import type { OpenPhase } from './open-phase';
import { enter, hold, openPhase } from './opened-phase';
import { minibarProducts } from './phase-sources';
import { type Missing, missingIn } from './signature';
import { AlreadySigned, signPhase, signRoom } from './signing-record';
import { isDone, openWith, tellSigned } from './start-workflow';

/** Signs the open phase, once all that it asks for has been entered. */
export async function saveWorkflow() {
  const open = openPhase.value;
  if (!open || open.isBeingSigned) return;
  const signer = auth.currentUser;
  if (!signer) return showCustomAlert(text('js_err_no_utente'), text('js_errore'));
  const now = storeNow();
  if (dayOfOpened(open, now) !== open.day) return beginNewDay(open);
  if (isSignedElsewhere(open)) {
    // Nobody can sign these answers any more, and those of tomorrow are others.
    dropDraft(open, open.record);
    close(open);
    return tellSigned();
  }
  const missing = missingIn(open);
  enter({ isTried: true });
  if (missing) return tellMissing(missing);

  hold(open, true);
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
      takeBack(open);
      if (error instanceof AlreadySigned) return tellSigned();
      const isOpen = openPhase.value?.record === open.record;
      return showFailure(isOpen ? text('js_errore') : notAccepted(open), error, text('js_errore'), '❌');
    },
  });
  if (!saved) return hold(open, false);

  dropDraft(open, open.record);
  if (mine !== stay) return;
  leave(open);
  const words = isSignedLate(open.phase, open.day, schedule, now)
    ? html`⚠️ ${text('js_salvato_ritardo')}`
    : html`✅ ${text('js_completato_escl')}`;
  await showPassingAlert(words, text('js_successo'), '📝');
}

/** Whether the phase has been signed without this signature. In a room, each device signs for what it has seen to. */
const isSignedElsewhere = (open: OpenPhase) =>
  recentRecords.value.has(open.record) || (!open.minibar && isDone(open));

/** A phase that stands open while its record turns up is done: in another tab, or by a signature without an answer. */
export async function noticeSigned() {
  const open = openPhase.value;
  if (!open || open.isBeingSigned || !recentRecords.value.has(open.record)) return;
  dropDraft(open, open.record);
  leave(open);
  await tellSigned();
}

/** Whoever hears of a late refusal has long been doing something else. */
const notAccepted = ({ store, phase, place }: OpenPhase) => {
  const what = [phaseName(phase, CONFIG_FASI.value), place, store].filter(Boolean).join(', ');
  return spoken(
    `La firma non è stata accettata (${what}). Apri di nuovo la fase e firma. `,
    `The signature was not accepted (${what}). Open the phase again and sign it. `,
  );
};

/** Back to the home screen, where the signed phase is done. */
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
  // Somebody may have gone on to another phase.
  if (openPhase.value?.record !== record) return;
  openPhase.value = null;
  waitingPhase.value = null;
  if (isDisplayed('mode-workflow')) setMode('dashboard');
}

/** Lets somebody see to the phase again as it stands today, if it is due by now. */
async function beginNewDay(open: OpenPhase) {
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

/** What was kept without a network and is refused later can still be signed again. */
function takeBack(open: OpenPhase) {
  const { store, phase, day } = open;
  if (isDraftKept(open)) return;
  keepDraft(open);
  if (openStore() === store && day === workingDay()) forgetCompleted(phase);
}

/** Says what is missing, and leads to the first row that lacks something. */
async function tellMissing(missing: Missing) {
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
