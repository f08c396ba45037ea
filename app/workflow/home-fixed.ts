import { html, nothing } from 'lit-html';
import { setMode } from '../frame/screens';
import { may } from '../ground/rights';
import { showCustomAlert } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { openStoreBegan } from '../stores/store-record';
import { dayOfPhase, type IsSigned, type PhaseOfDay, phaseNow, phasesOfDay } from './day';
import { begin, dayLine, type Home, homeCard, nextStep, type Tone } from './home';
import { phaseName } from './phase-texts';
import { entryOf, type FixedPhase, type Hours } from './phases';
import type { Schedule } from './schedule-record';

export const openRegister = () => setMode('registro');

/**
 * Returns the home screen of a store at a fixed site: a card and, unless the store is switched off, the list of the
 * day's phases.
 */
export function homeOfSite(schedule: Schedule, isSigned: IsSigned | null, now: Date): Home {
  if (entryOf('APERTURA', schedule).active === false) return { card: closedCard() };
  const known = isSigned ?? (() => false);
  const phase = phaseNow(schedule, now, known);
  const isDone = phase !== null && known(phase, dayOfPhase(phase, schedule, now, known));
  const day = phasesOfDay(schedule, isSigned, now, openStoreBegan.value);
  return {
    card: cardOf(phase, isDone, schedule, day),
    list: day.map((one) => lineOf(one, schedule)),
  };
}

function closedCard() {
  return homeCard({
    title: `⛔ ${text('js_locale_chiuso')}`,
    tone: 'quiet',
    content: html`
      <p>${text('js_oggi_no_attivita')}</p>
      ${may('setUpStore') ? nextStep(`${text('js_vuoi_aprire')} ⚙️`, () => setMode('opzioni'), 'btn-quiet') : nothing}
    `,
  });
}

const SINGLE_PHASE = () => ({
  title: `✅ ${text('js_fase_unica')}`,
  line: spoken('Compila la checklist giornaliera delle verifiche.', 'Fill in the daily checklist.'),
  button: spoken('AVVIA CONTROLLI', 'START CHECKS'),
  tone: 'ok' as Tone,
});

const PHASES: Record<FixedPhase, typeof SINGLE_PHASE> = {
  APERTURA: () => ({
    title: `☀️ ${text('js_fase_ape')}`,
    line: text('js_controlli_ini'),
    button: text('js_avvia_ape'),
    tone: 'info',
  }),
  TURNO: () => ({
    title: `🔄 ${text('js_cambio_turno')}`,
    line: text('js_pass_cons'),
    button: text('js_avvia_ctrl'),
    tone: 'warn',
  }),
  CHIUSURA: () => ({
    title: `🌙 ${text('js_fase_chius')}`,
    line: text('js_igiene_fin'),
    button: text('js_avvia_chius'),
    tone: 'violet',
  }),
};

function cardOf(phase: FixedPhase | null, isDone: boolean, schedule: Schedule, day: PhaseOfDay[]) {
  const early = mayCloseEarly(phase, schedule, day) ? earlyClosing() : nothing;
  const toRegister = nextStep(`${text('js_vedi_registro')}\u00a0▶`, openRegister, 'btn-quiet');
  if (!phase)
    return homeCard({
      title: text('js_nessuna_attivita'),
      tone: 'quiet',
      content: html`<p>${text('js_nessuna_procedura')}</p>${toRegister} ${early}`,
    });
  const { title, line, button, tone } = (schedule.daily_mode ? SINGLE_PHASE : PHASES[phase])();
  return homeCard({
    title: isDone ? `✅ ${phaseName(phase, schedule)} ${text('js_completata')}` : title,
    tone: isDone ? 'ok' : tone,
    content: html`<p>${line}</p>${isDone ? toRegister : nextStep(`${button}\u00a0▶`, begin(phase))} ${early}`,
  });
}

/**
 * Whether to offer the closing before its hours: only once the opening is done or missed. Until then, users who look
 * for a closing mean the one of the evening before.
 */
const mayCloseEarly = (phase: FixedPhase | null, schedule: Schedule, day: PhaseOfDay[]) =>
  !schedule.daily_mode &&
  phase !== 'CHIUSURA' &&
  day.some(({ phase, state }) => phase === 'CHIUSURA' && state === 'waiting') &&
  !day.some(({ phase, state }) => phase === 'APERTURA' && state !== 'completed' && state !== 'lost');

const earlyClosing = () => html`
  <p class="early">
    ${text('js_finito_prima')}
    <button type="button" @click=${begin('CHIUSURA', true)}>${text('js_forza_chius')}\u00a0🌙</button>
  </p>
`;

const NAMES: Record<FixedPhase, () => string> = {
  APERTURA: () => `☀️ ${text('js_lbl_ape')}`,
  TURNO: () => `🔄 ${text('js_lbl_turn')}`,
  CHIUSURA: () => `🌙 ${text('js_lbl_chius')}`,
};

const STATES: Record<PhaseOfDay['state'], () => { chip: string; tone: Tone }> = {
  loading: () => ({ chip: text('js_caricamento'), tone: 'quiet' }),
  completed: () => ({ chip: text('js_completato_badge'), tone: 'ok' }),
  waiting: () => ({ chip: text('js_in_attesa'), tone: 'quiet' }),
  due: () => ({ chip: spoken('DA FARE', 'TO DO'), tone: 'warn' }),
  late: () => ({ chip: spoken('IN RITARDO', 'LATE'), tone: 'late' }),
  lost: () => ({ chip: spoken('FASE PERSA', 'PHASE MISSED'), tone: 'bad' }),
};

function lineOf({ phase, hours, state }: PhaseOfDay, schedule: Schedule) {
  // The single daily phase can be opened at any time, even once it is missed.
  const press = schedule.daily_mode
    ? undefined
    : {
        waiting: () => showTooEarly(hours!.start),
        lost: () =>
          showCustomAlert(
            spoken(
              html`Questa fase è scaduta. Non è più possibile compilarla.`,
              html`The time of this phase is over. It can no longer be filled in.`,
            ),
            spoken('Fase Persa', 'Phase Missed'),
            '❌',
          ),
      }[state as string];
  return dayLine({
    id: `status-${phase.toLowerCase()}`,
    title: schedule.daily_mode ? text('js_fase_unica') : NAMES[phase](),
    about: `${text('js_prog')} ${hours ? hoursText(hours) : 'H24'}`,
    isDone: state === 'completed',
    isDim: press !== undefined,
    press: press ?? begin(phase),
    ...STATES[state](),
  });
}

const hoursText = ({ start, end }: Hours) =>
  `${hourText(start % 24)} - ${hourText(end > 24 ? end - 24 : end)}`;

const hourText = (hour: number) => `${String(hour).padStart(2, '0')}:00`;

export const showTooEarly = (start: number) =>
  showCustomAlert(
    spoken(
      html`Questa fase inizia alle ${start % 24}:00. Torna più tardi.`,
      html`This phase starts at ${start % 24}:00. Come back later.`,
    ),
    spoken('Troppo Presto', 'Too Early'),
    '⏳',
  );
