import { html, nothing, render } from 'lit-html';
import { companyClock, storeNow } from '../ground/clock';
import { operations } from '../ground/operations';
import { element, show, write } from '../ground/page';
import { readSoon } from '../ground/reading';
import { openStore, state, stay } from '../ground/state';
import { longDayText } from '../shell/dates';
import { label, spokenLabel, text } from '../shell/dictionary';
import { storeRecord } from '../stores/store-record';
import { COMPLETED_TODAY, isSignedHere } from './completed-today';
import { checkDailyStatus, hasAskedServer, isCheckDue } from './daily-status';
import type { Home, Tone } from './home';
import { homeOfSite } from './home-fixed';
import { homeOfRoom } from './home-room';
import { homeOfVehicle } from './home-vehicle';
import { countsInRoom, isOutAtNight, isStillAsLeft } from './recent-records';
import { CONFIG_FASI, isRead } from './schedule-record';
import { keepsCalendarDay } from './working-day';
import { wrongClock } from './wrong-clock';

/** The home screen of a store: the next step, and the state of the day's phases. */
export const dashboard = html`
  <p class="today"><span id="dash-date"></span><time id="dash-clock">--:--</time></p>
  <div id="dash-wrong-clock"></div>
  <div class="home">
    <div id="phase-card-container"></div>
    <section id="dash-day" class="stack" aria-labelledby="heading-day">
      <h2 id="heading-day">${label('dash_situazione_oggi')}</h2>
      <div id="dash-phases" class="list"></div>
    </section>
  </div>
  <div class="toolbar">
    <button type="button" class="btn btn-quiet" @click=${() => operations.openManualTicketModal()}>
      🛠️ ${label('dash_btn_guasto')}
    </button>
  </div>
`;

const aligning = html`<p class="empty">⏳ ${spokenLabel('Allineamento Dati in corso...', 'Getting the data...')}</p>`;

/** Redraws the open store's home screen. */
export function updateDashboard() {
  const now = storeNow();
  write(
    'dash-clock',
    companyClock(now).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', timeZone: 'UTC' }),
  );
  write('dash-date', longDayText(now));
  render(wrongClock(), element('dash-wrong-clock')!);
  if (isCheckDue()) checkDailyStatus();

  const type = state.CURRENT_LOCALE_TYPE;
  const schedule = CONFIG_FASI.value;
  const isKnown = hasAskedServer.value || COMPLETED_TODAY.value !== null;
  if (!type || !isRead(schedule)) draw({ card: aligning });
  else if (keepsCalendarDay(type) && !isKnown) draw({ card: aligning });
  else if (type === 'mobile') draw(homeOfVehicle(schedule, COMPLETED_TODAY.value ?? [], isOutAtNight()));
  else if (type === 'rooms') drawRoom();
  else {
    const home = homeOfSite(schedule, COMPLETED_TODAY.value && isSignedHere, now);
    draw(isKnown ? home : { ...home, card: aligning });
  }
}

async function drawRoom() {
  const store = openStore();
  const here = stay;
  const room = store && (await readSoon(storeRecord(store)).catch(() => undefined))?.data();
  if (!room || here !== stay) return;
  const done = (COMPLETED_TODAY.value ?? []).filter((phase) => countsInRoom(phase, room));
  draw(homeOfRoom(room, isStillAsLeft(room), done, storeNow()));
}

function draw({ card, list }: Home) {
  render(card, element('phase-card-container')!);
  render(list ?? nothing, element('dash-phases')!);
  show('dash-day', list !== undefined);
}

/** Marks a phase on the dashboard as completed. The mark lasts until the dashboard is drawn again. */
export function markPhaseComplete(phase: string) {
  if (phase) markChip(phase.trim().toLowerCase(), 'ok', text('js_completato_badge'));
}

/** Shows all phases of a fixed store as waiting, until the dashboard is drawn again. */
export function resetChips() {
  for (const phase of ['apertura', 'turno', 'chiusura']) markChip(phase, 'quiet', text('js_in_attesa'));
}

function markChip(phase: string, tone: Tone, words: string) {
  const chip = element(`status-${phase}`);
  if (!chip) return;
  chip.className = `chip ${tone}`;
  chip.textContent = words;
}
