import { html, nothing } from 'lit-html';
import { companyDay } from '../ground/clock';
import { operations } from '../ground/operations';
import { spoken, text } from '../shell/dictionary';
import type { StoreRecord } from '../stores/store-record';
import { begin, dayLine, type Home, homeCard, nextStep, type Tone } from './home';
import { openRegister } from './home-fixed';
import { type RoomState, roomState } from './room-state';

type Words = [italian: string, english: string];

/** What a hotel room needs in one booking state: the phase, and its texts. */
interface Work {
  status: Words;
  tone: Tone;
  phase?: string;
  task: Words;
  button: Words;
}

const CLEANING: Pick<Work, 'task' | 'button'> = {
  task: ['✨ PULIZIA CAMERA', '✨ ROOM CLEANING'],
  button: ['✨ AVVIA PULIZIA (Rende Pronta)', '✨ START CLEANING (Makes It Ready)'],
};

const WORK: Record<RoomState, Work> = {
  leaving: {
    status: ['🔴 IN PARTENZA (Check-out oggi)', '🔴 DEPARTING (Check-out today)'],
    tone: 'bad',
    phase: 'HK_PARTENZA',
    task: ['🧽 PULIZIA PARTENZA (CAMBIO)', '🧽 DEPARTURE CLEANING (CHANGE)'],
    button: ['🧽 AVVIA PULIZIA PARTENZA', '🧽 START DEPARTURE CLEANING'],
  },
  staying: {
    status: ['🟡 OCCUPATA (In Fermata)', '🟡 OCCUPIED (Staying)'],
    tone: 'warn',
    phase: 'HK_FERMATA',
    task: ['🧹 RASSETTO (FERMATA)', '🧹 STAY-OVER TIDY'],
    button: ['🧹 AVVIA RASSETTO', '🧹 START TIDYING'],
  },
  arriving: {
    status: ['🔵 IN ARRIVO (Attesa Check-In)', '🔵 ARRIVING (Awaiting Check-In)'],
    tone: 'info',
    task: ['✨ PREPARAZIONE ARRIVO', '✨ PREPARATION FOR ARRIVAL'],
    button: ['✨ PREPARA CAMERA (ARRIVO)', '✨ PREPARE ROOM (ARRIVAL)'],
  },
  booked: { ...CLEANING, status: ['🟠 PRENOTATA / DA PULIRE', '🟠 BOOKED / TO CLEAN'], tone: 'late' },
  free: {
    ...CLEANING,
    status: ['🟠 LIBERA / DA PULIRE', '🟠 VACANT / TO CLEAN'],
    tone: 'late',
    task: ['✨ PULIZIA CAMERA LIBERA', '✨ VACANT ROOM CLEANING'],
  },
};

const CLEAN: Words = ['PULIZIA CAMERA', 'ROOM CLEANING'];

/** The texts for clean rooms without a guest today: there is nothing left to do. */
const READY: Partial<Record<RoomState, Partial<Work>>> = {
  booked: { status: ['🟢 PRENOTATA / PRONTA', '🟢 BOOKED / READY'], tone: 'ok', task: CLEAN },
  free: { status: ['🟢 LIBERA / PRONTA', '🟢 VACANT / READY'], tone: 'ok', task: CLEAN },
};

const CLEANINGS = ['HK_FERMATA', 'HK_PARTENZA', 'APERTURA'];

/**
 * The home screen of a hotel room, by its booking. If a guest checks in before the room was cleaned, it still needs the
 * full cleaning: the short one during a stay would not change the last guest's bed linen.
 */
export function homeOfRoom(room: StoreRecord, isAsLeft: boolean, completed: string[], now: Date): Home {
  const today = companyDay(now);
  const isClean = CLEANINGS.some((phase) => completed.includes(phase));
  const workIn = (booking: RoomState): Work => ({ ...WORK[booking], ...(isClean && READY[booking]) });
  const { status, tone } = workIn(roomState(room, today));
  const work = workIn(roomState(isAsLeft ? { ...room, isCheckedIn: false } : room, today));
  const start = begin(work.phase ?? 'APERTURA');
  return {
    card: homeCard({
      title: '🛏️ HOUSEKEEPING',
      tone,
      content: html`
        <p class="room-status">${spoken(...status)}</p>
        ${room.guest ? html`<p>${spoken('Ospite:', 'Guest:')} <strong>${room.guest}</strong></p>` : nothing}
        ${
          isClean
            ? nextStep(
                spoken(
                  '✅ Housekeeping Completato (Vai al Registro)',
                  '✅ Housekeeping Done (View Register)',
                ),
                openRegister,
                'btn-quiet',
              )
            : nextStep(spoken(...work.button), start)
        }
        ${nextStep(spoken('🧸 SEGNALA OGGETTO SMARRITO', '🧸 REPORT A LOST ITEM'), () => operations.openAddOggettoModal(), 'btn-quiet')}
      `,
    }),
    list: [
      dayLine({
        title: spoken(...work.task),
        about: `${text('js_prog')} H24`,
        isDone: isClean,
        chip: isClean ? spoken('COMPLETATO', 'COMPLETED') : spoken('DA FARE', 'TO DO'),
        tone: isClean ? 'ok' : 'warn',
        press: start,
      }),
    ],
  };
}
