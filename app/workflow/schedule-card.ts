import { html, type TemplateResult } from 'lit-html';
import { storeNow } from '../ground/clock';
import { follow } from '../ground/listeners';
import { element, field, show } from '../ground/page';
import { openStore, state, stay } from '../ground/state';
import { showCustomAlert, showFailure, showPassingAlert } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { updatePhaseDropdowns } from './phase-selects';
import { DEFAULT_END } from './phases';
import {
  hoursToStore,
  isHour,
  isStoreOn,
  type TimedPhase,
  typedHours,
  withHours,
  withPhaseSwitched,
  withStoreSwitched,
} from './schedule-changes';
import {
  CONFIG_FASI,
  changeSchedule,
  DEFAULT_SCHEDULE,
  isRead,
  type PhaseKey,
  type Schedule,
  scheduleFrom,
  scheduleOf,
} from './schedule-record';

const hourField = (id: string, caption: TemplateResult) => html`
  <label class="hour">
    <span class="unseen">${caption}</span>
    <input id=${id} type="text" inputmode="numeric" maxlength="5" autocomplete="off" /><i>:00</i>
  </label>
`;

/** The row of a phase, with its start and end hour. */
const hoursRow = (phase: TimedPhase, name: TemplateResult) => html`
  <div class="hours" role="group" aria-labelledby="name-${phase}">
    <div id="name-${phase}">${name}</div>
    ${hourField(`hour-${phase}-start`, spokenLabel('Dalle ore', 'From'))}
    <span aria-hidden="true">–</span>
    ${hourField(`hour-${phase}-end`, spokenLabel('Alle ore', 'To'))}
  </div>
`;

/** Hint for restaurants: on closing days, the store has to be switched off, or its phases count as missed. */
const daysOff = spokenLabel(
  'Spegnilo finché non apri e nei giorni di chiusura: altrimenti i controlli risultano persi.',
  'Switch it off until you open and on days you are closed, or the checks count as missed.',
);

/** The configuration card with a store's phases and their hours. */
export const scheduleCard = html`
  <label class="switch">
    <span><b id="lbl-master-switch">${label('opt_stato_store_testo')}</b><small>${label('opt_stato_chiuso')} <span id="note-days-off">${daysOff}</span></small></span>
    <input id="master-switch-locale" type="checkbox" @change=${switched(gestisciMasterSwitch)} />
  </label>
  <form id="time-blocks-container" class="stack" @submit=${salvaSoloOrari}>
    <label class="switch">
      <span>${label('opt_giornaliero_testo')}<small>${label('opt_giornaliero_desc')}</small></span>
      <input id="loc-daily-mode" type="checkbox" @change=${switched(({ checked }) => toggleDailyModeUI(checked))} />
    </label>
    <div id="loc-phase-hours">
      ${hoursRow('APERTURA', html`☀️ ${label('opt_apertura_testo')}<small>${label('opt_mattina')}</small>`)}
      ${hoursRow(
        'TURNO',
        html`
          <label class="switch">
            <span>🔄 ${label('opt_turno_testo')}<small>${label('opt_intermedio')}</small></span>
            <input id="loc-time-turn-active" type="checkbox" data-kept @change=${switched(gestisciSwitchTurno)} />
          </label>
        `,
      )}
      ${hoursRow('CHIUSURA', html`🌙 ${label('opt_chiusura_testo')}<small>${label('opt_sera')}</small>`)}
    </div>
    <div id="loc-daily-hours" class="hidden">
      <label class="switch">
        <span>🕒 ${label('opt_orario_operativo_testo')}<small>H24</small></span>
        <input id="loc-daily-h24" type="checkbox" @change=${switched(({ checked }) => toggleDailyH24(checked))} />
      </label>
      <div id="loc-daily-window">${hoursRow('daily', label('opt_fascia_oraria'))}</div>
    </div>
    <div class="toolbar">
      <button id="btn-salva-orari" type="submit" class="btn">${label('opt_btn_salva_orari_testo')}</button>
    </div>
  </form>
`;

function switched(turn: (control: HTMLInputElement) => unknown) {
  return (event: Event) => turn(event.currentTarget as HTMLInputElement);
}

/** Listens to the open store's schedule. */
export function loadTurniConfig() {
  const store = openStore();
  if (!store) return;
  // A new listener fires first with the cached schedule. Ignore it if a schedule is already shown, which may be newer.
  let isKnown = isRead(CONFIG_FASI.value);
  follow('unsubTurniConfig', scheduleOf(store), (snapshot) => {
    const isOld = isKnown && snapshot.metadata.fromCache;
    isKnown = false;
    if (!isOld) CONFIG_FASI.value = scheduleFrom(snapshot.data());
  });
}

/** Shows the schedule in its card. Hours that the user is typing stay. */
export function showSchedule(schedule: Schedule) {
  if (!isRead(schedule)) return forgetTypedHours();
  field('master-switch-locale').checked = isStoreOn(schedule, state.CURRENT_LOCALE_TYPE);
  const shift = field('loc-time-turn-active');
  shift.checked = shift.defaultChecked = schedule.TURNO?.active === true;
  field('loc-daily-mode').defaultChecked = schedule.daily_mode === true;
  field('loc-daily-h24').defaultChecked = schedule.daily_h24 !== false;
  riempiOrariInput({ ...DEFAULT_SCHEDULE, ...schedule });
  fillHours('daily', schedule.daily_start ?? 8, schedule.daily_end || DEFAULT_END);
  toggleDailyModeUI(field('loc-daily-mode').checked);
  toggleDailyH24(field('loc-daily-h24').checked);
}

const forgetTypedHours = () => element<HTMLFormElement>('time-blocks-container')!.reset();

export function riempiOrariInput(schedule: Schedule) {
  for (const phase of ['APERTURA', 'TURNO', 'CHIUSURA'] as const) {
    const entry = schedule[phase];
    if (entry) fillHours(phase, entry.start, entry.end || DEFAULT_END);
  }
}

function fillHours(phase: TimedPhase, start?: number, end?: number) {
  field(`hour-${phase}-start`).defaultValue = String(start ?? '');
  field(`hour-${phase}-end`).defaultValue = String(end ?? '');
}

/**
 * Shows the hours of the single daily phase, or those of the three phases. The choice is stored only when the user
 * saves it.
 */
export function toggleDailyModeUI(isDaily: boolean) {
  updatePhaseDropdowns(isDaily);
  show('loc-daily-hours', isDaily);
  show('loc-phase-hours', !isDaily);
}

export const toggleDailyH24 = (isAllDay: boolean) => show('loc-daily-window', !isAllDay);

/** Switches the whole store on or off. */
export async function gestisciMasterSwitch(control: HTMLInputElement) {
  const { checked } = control;
  const type = state.CURRENT_LOCALE_TYPE;
  if (!(await changeBySwitch(control, (schedule) => withStoreSwitched(schedule, type, checked, storeNow()))))
    return;
  const outcome = text(checked ? 'js_stato_attivato' : 'js_stato_disattivato');
  const store = text(type === 'mobile' ? 'js_mezzo_mobile' : 'js_sede_fissa');
  await showPassingAlert(html`${store} ${outcome}`, text('js_stato_aggiornato'), checked ? '✅' : '⛔');
}

/** Switches the shift phase on or off. It cannot be switched on while the whole store is switched off. */
export async function gestisciSwitchTurno(control: HTMLInputElement) {
  if (control.checked && !field('master-switch-locale').checked) {
    control.checked = false;
    return showCustomAlert(html`⚠️ ${text('js_err_master_spento')}`, text('js_azione_non_cons'));
  }
  await salvaFase('TURNO', control);
}

export async function salvaFase(phase: PhaseKey, control: HTMLInputElement) {
  const { checked } = control;
  await changeBySwitch(control, (schedule) => withPhaseSwitched(schedule, phase, checked, storeNow()));
}

/** Saves a switch at once. If saving fails, the switch goes back. */
async function changeBySwitch(control: HTMLInputElement, change: (schedule: Schedule) => Schedule) {
  const store = openStore();
  const before = !control.checked;
  const failed = (error: Error) => {
    if (openStore() === store) control.checked = before;
    return showFailure(text('js_errore_salvataggio'), error);
  };
  if (store && isRead(CONFIG_FASI.value)) return save({ write: () => changeAndShow(store, change), failed });
  control.checked = before;
  await (store ? showNotYetRead() : showCustomAlert(text('js_err_no_locale_ext'), text('js_errore')));
  return false;
}

/**
 * Changes the schedule and shows the result at once. The listener fires a moment later: until then, the old schedule
 * would turn the user's switch back.
 */
async function changeAndShow(store: string, change: (schedule: Schedule) => Schedule) {
  const here = stay;
  const changed = await changeSchedule(store, change);
  if (here === stay) CONFIG_FASI.value = changed;
}

const showNotYetRead = () =>
  showCustomAlert(text('js_attendi_caricamento'), text('js_caricamento_corso'), '⏳');

/** The visible input fields for phase hours whose value the user has changed. */
const typedFields = () =>
  [...element('time-blocks-container')!.querySelectorAll<HTMLInputElement>('.hour input')].filter(
    (input) => input.value !== input.defaultValue && input.checkVisibility(),
  );

/** Reads a phase's hours from the configuration card. Returns a function that merges them into the stored hours. */
function hoursOnCard(phase: TimedPhase) {
  const fields = [field(`hour-${phase}-start`), field(`hour-${phase}-end`)] as const;
  const shown = typedHours(phase, fields[0].value, fields[1].value);
  const isTyped = fields.some(({ value, defaultValue }) => value !== defaultValue);
  return (stored?: { start?: number; end?: number }) => hoursToStore(shown, isTyped, stored);
}

function choiceOnCard(id: string) {
  const { checked, defaultChecked } = field(id);
  return (stored = checked) => (checked === defaultChecked ? stored : checked);
}

/** Saves the hours and whether the store works in one phase a day. */
export async function salvaSoloOrari() {
  const store = openStore();
  if (!store) return showCustomAlert(text('js_err_no_locale'), text('js_errore'));
  if (!isRead(CONFIG_FASI.value)) return showNotYetRead();
  const noHour = typedFields().find(({ value }) => !isHour(value));
  if (noHour) {
    await showCustomAlert(
      spoken(
        html`Le fasi cominciano e finiscono a ore intere, da 0 a 24: "${noHour.value}" non va bene. Una fase che finisce dopo mezzanotte si scrive così: 18 – 2.`,
        html`Phases begin and end at whole hours, from 0 to 24: "${noHour.value}" is not valid. A phase that ends after midnight is written like this: 18 – 2.`,
      ),
      text('js_errore'),
    );
    return noHour.focus();
  }
  const [opening, shift, closing] = [hoursOnCard('APERTURA'), hoursOnCard('TURNO'), hoursOnCard('CHIUSURA')];
  const daily = hoursOnCard('daily');
  const [isDaily, isAllDay] = [choiceOnCard('loc-daily-mode'), choiceOnCard('loc-daily-h24')];
  const change = (schedule: Schedule): Schedule => {
    const { start, end } = daily({ start: schedule.daily_start, end: schedule.daily_end });
    const { APERTURA, TURNO, CHIUSURA } = schedule;
    const changed = {
      ...schedule,
      daily_mode: isDaily(schedule.daily_mode),
      daily_h24: isAllDay(schedule.daily_h24),
      daily_start: start,
      daily_end: end,
      APERTURA: { ...APERTURA, ...opening(APERTURA), active: APERTURA?.active ?? true },
      TURNO: { ...TURNO, ...shift(TURNO), active: TURNO?.active ?? false },
      CHIUSURA: { ...CHIUSURA, ...closing(CHIUSURA), active: CHIUSURA?.active ?? true },
    };
    return withHours(schedule, changed, storeNow());
  };
  const here = stay;
  if (!(await save({ button: 'btn-salva-orari', write: () => changeAndShow(store, change) }))) return;
  if (here === stay) forgetTypedHours();
  await showPassingAlert(text('js_orari_agg'), text('js_salvataggio_titolo'), '✅');
}
