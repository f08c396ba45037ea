import { html, nothing } from 'lit-html';
import { companyDay } from '../ground/clock';
import { operations } from '../ground/operations';
import { text } from '../shell/dictionary';
import type { StoreRecord } from '../stores/store-record';
import { begin, dayLine, type Home, homeCard, nextStep, type Tone } from './home';
import { openRegister } from './home-fixed';
import { type RoomState, roomState } from './room-state';

/** What a room needs in one state: its phase, and the words for it. */
interface Work {
  status: string;
  tone: Tone;
  phase?: string;
  task: string;
  button: string;
}

const CLEANING = { task: '✨ PULIZIA CAMERA', button: '✨ AVVIA PULIZIA (Rende Pronta)' };

const WORK: Record<RoomState, Work> = {
  leaving: {
    status: '🔴 IN PARTENZA (Check-out oggi)',
    tone: 'bad',
    phase: 'HK_PARTENZA',
    task: '🧽 PULIZIA PARTENZA (CAMBIO)',
    button: '🧽 AVVIA PULIZIA PARTENZA',
  },
  staying: {
    status: '🟡 OCCUPATA (In Fermata)',
    tone: 'warn',
    phase: 'HK_FERMATA',
    task: '🧹 RASSETTO (FERMATA)',
    button: '🧹 AVVIA RASSETTO',
  },
  arriving: {
    status: '🔵 IN ARRIVO (Attesa Check-In)',
    tone: 'info',
    task: '✨ PREPARAZIONE ARRIVO',
    button: '✨ PREPARA CAMERA (ARRIVO)',
  },
  booked: { ...CLEANING, status: '🟠 PRENOTATA / DA PULIRE', tone: 'late' },
  free: { ...CLEANING, status: '🟠 LIBERA / DA PULIRE', tone: 'late', task: '✨ PULIZIA CAMERA LIBERA' },
};

/** Rooms that nobody uses today need nothing more once they are clean. */
const READY: Partial<Record<RoomState, Partial<Work>>> = {
  booked: { status: '🟢 PRENOTATA / PRONTA', tone: 'ok', task: 'PULIZIA CAMERA' },
  free: { status: '🟢 LIBERA / PRONTA', tone: 'ok', task: 'PULIZIA CAMERA' },
};

const CLEANINGS = ['HK_FERMATA', 'HK_PARTENZA', 'APERTURA'];

/** The day of a hotel room: what its booking asks for. */
export function homeOfRoom(room: StoreRecord, completed: string[], now: Date): Home {
  const booking = roomState(room, companyDay(now));
  const isClean = CLEANINGS.some((phase) => completed.includes(phase));
  const work: Work = { ...WORK[booking], ...(isClean && READY[booking]) };
  const start = begin(work.phase ?? 'APERTURA');
  return {
    card: homeCard({
      title: '🛏️ HOUSEKEEPING',
      tone: work.tone,
      content: html`
        <p class="room-status">${work.status}</p>
        ${room.guest ? html`<p>Ospite: <strong>${room.guest}</strong></p>` : nothing}
        ${
          isClean
            ? nextStep('✅ Housekeeping Completato (Vai al Registro)', openRegister, 'btn-quiet')
            : nextStep(work.button, start)
        }
        ${nextStep('🧸 SEGNALA OGGETTO SMARRITO', () => operations.openAddOggettoModal(), 'btn-quiet')}
      `,
    }),
    list: [
      dayLine({
        title: work.task,
        about: `${text('js_prog')} H24`,
        isDone: isClean,
        chip: isClean ? 'COMPLETATO' : 'DA FARE',
        tone: isClean ? 'ok' : 'warn',
        press: start,
      }),
    ],
  };
}
