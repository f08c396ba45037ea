import { html } from 'lit-html';
import { setMode } from '../../frame/screens';
import { companyDay, storeNow } from '../../ground/clock';
import { latestOnly } from '../../ground/latest';
import { readSoon } from '../../ground/reading';
import { openStore, state, stay } from '../../ground/state';
import { showCustomAlert, showCustomPrompt, showFailure, whileBusy } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { storeRecord } from '../../stores/store-record';
import { dayToSign, isSignedHere, type Opened } from '../completed-today';
import { showTooEarly } from '../home-fixed';
import { hoursIn, isFixedPhase, isRepeatable, stateOn } from '../phases';
import { countsInRoom, isSignedSince } from '../recent-records';
import { CONFIG_FASI } from '../schedule-record';
import { keepsCalendarDay } from '../working-day';
import { deleteDraft, openingOfDraft, readDraft } from './draft';
import { buildOpenPhase, type Opening } from './open-phase';
import { autoSaveWorkflow, openPhase } from './opened-phase';
import { isConfigured, sourcesOf } from './phase-sources';
import { isSigned, newRecord } from './signing-record';

/** The phase that was opened last. */
export let currentWorkflowPhase = '';

/** Opens a phase of the store, with its tasks and its draft. */
export async function startWorkflow(phase: string, forceEarly = false) {
  const store = openStore();
  if (!store) return showCustomAlert(text('js_err_no_locale_ext'), text('js_errore'));
  const place = isRepeatable(phase) ? await askForPlace(phase) : '';
  if (place !== null)
    await openWith(unsignedCleaning(store) ?? { store, phase, place, early: forceEarly, since: storeNow() });
}

/**
 * An unsigned cleaning that was started in a room today. The user continues it even if the room now needs another
 * phase: otherwise, the minibar entries would be lost.
 */
function unsignedCleaning(store: string): Opening | undefined {
  if (state.CURRENT_LOCALE_TYPE !== 'rooms') return undefined;
  // Ignore the draft of a short cleaning during a stay, unless the user has tried to sign it: the guest may have left
  // since.
  return ['HK_PARTENZA', 'APERTURA', 'HK_FERMATA']
    .flatMap((phase) => openingOfDraft(store, phase) ?? [])
    .filter(({ phase, isTried }) => isTried || phase !== 'HK_FERMATA')
    .find(({ day, since }) => day === companyDay(storeNow()) && !isSignedSince(+since));
}

/** Asks where the vehicle stopped; `null` without an answer. */
async function askForPlace(phase: string) {
  const isStop = phase === 'SOSTA';
  const question = spoken(
    html`Inserisci il nome o l'indirizzo della ${isStop ? 'sosta' : 'destinazione'}:`,
    html`Enter the name or the address of the ${isStop ? 'stop' : 'destination'}:`,
  );
  const title = isStop ? spoken('Nuova Sosta', 'New Stop') : spoken('Nuova Destinazione', 'New Destination');
  const typed = await showCustomPrompt(question, '', title);
  return typed?.trim().toUpperCase() || null;
}

const nextOpening = latestOnly();

/**
 * Opens a phase. If the user returns to it after reading a machine, it stays open for the same day and, in a vehicle,
 * for the same stop.
 */
export async function openWith(wanted: Omit<Opening, 'day'> & { day?: string }) {
  const { store, phase, place } = wanted;
  const shown = openPhase.value;
  if (shown?.isBeingSigned && shown.phase === phase && shown.place === place) return setMode('workflow');
  const isLatest = nextOpening();
  const here = stay;
  const cameFrom = shownScreen();
  // The user may have moved to another phase, store or screen before an answer arrives.
  const isWanted = () => isLatest() && here === stay && cameFrom === shownScreen();

  const [isReady, isDueAgain] = await whileBusy(
    Promise.all([isConfigured(phase), isDueAgainInRoom(store, phase)]),
    text('js_caricamento_conf'),
    text('js_caricamento_corso'),
  );
  if (!isWanted()) return;
  if (!isReady) return showCustomAlert(text('js_attendi_caricamento'), text('js_caricamento_corso'), '⏳');
  const opening = { ...wanted, day: wanted.day ?? dayToSign(phase, wanted.since) };
  const refusal = !isDueAgain && (isDone(opening) ? showAlreadySigned() : !wanted.day && refuse(opening));
  if (refusal) return refusal;
  currentWorkflowPhase = phase;

  try {
    const { bearings } = readDraft(opening);
    const [sources, signed] = await Promise.all([
      sourcesOf(opening),
      bearings?.record && isSigned(store, bearings.record),
    ]);
    if (!isWanted()) return;
    // The draft has been signed, but the page was closed before it could delete it.
    if (signed) deleteDraft(opening, bearings!.record);
    const opened = buildOpenPhase(opening, sources, readDraft(opening), newRecord(store));
    openPhase.value = opened;
    if (place && !opened.notes) {
      opened.notes = `${phase === 'SOSTA' ? 'Sosta presso' : 'Destinazione'}: ${place}`;
      autoSaveWorkflow();
    }
    setMode('workflow');
  } catch (error) {
    console.warn(error);
    await showFailure(text('js_errore'), error);
  }
}

/** If a guest leaves after the room was cleaned, it must be cleaned again that day. */
async function isDueAgainInRoom(store: string, phase: string) {
  if (state.CURRENT_LOCALE_TYPE !== 'rooms') return false;
  const room = (await readSoon(storeRecord(store)).catch(console.warn))?.data();
  return room !== undefined && !countsInRoom(phase, room);
}

const shownScreen = () => document.querySelector('.mode:not(.hidden)');

export const showAlreadySigned = () => showCustomAlert(text('js_fase_gia_completata'), text('js_gia_fatto'));

/** Whether a phase is signed for its day. A vehicle's stops and destinations can be signed again and again. */
export const isDone = ({ phase, day }: Opened) => !isRepeatable(phase) && isSignedHere(phase, day);

/** Tells the user if a phase cannot be opened now. */
function refuse({ phase, early, since, day }: Opening) {
  const schedule = CONFIG_FASI.value;
  if (keepsCalendarDay(state.CURRENT_LOCALE_TYPE) || schedule.daily_mode) return undefined;
  if (isFixedPhase(phase) && schedule[phase]) {
    const hours = hoursIn(schedule, phase);
    const stands = stateOn(day, hours, since);
    if (stands === 'waiting' && !early) return showTooEarly(hours.start);
    if (stands === 'lost')
      return showCustomAlert(
        spoken(
          html`Questa fase è scaduta. Non è più possibile compilarla a quest'ora.`,
          html`This phase has expired. It can no longer be completed at this hour.`,
        ),
        spoken('Fase Persa', 'Missed Phase'),
        '❌',
      );
  }
}
