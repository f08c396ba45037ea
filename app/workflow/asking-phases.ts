import { html, nothing } from 'lit-html';
import { isThereSoon } from '../ground/silence';
import { state } from '../ground/state';
import { type Equipment, equipmentRecords } from '../readings/equipment-record';
import { spoken, text } from '../shell/dictionary';
import {
  ALL_MACHINES,
  CONFIG_CHECKLISTS,
  checklistLoaded,
  MACHINES_OF_TYPE,
  ONE_MACHINE,
} from './checks-record';
import { phaseName } from './phase-texts';
import { entryOf, phasesOf } from './phases';
import { CONFIG_FASI, isRead } from './schedule-record';

/** A new store has no shift change until somebody switches it on. What it would ask for can be listed all the same. */
const isShiftOff = (phase: string) =>
  phase === 'TURNO' && isRead(CONFIG_FASI.value) && entryOf(phase, CONFIG_FASI.value).active === false;

/** Stands above the checks of a phase that nobody is asked for. */
export const shiftOff = (phase: string) =>
  isShiftOff(phase)
    ? html`
        <p class="notice warn">
          ${spoken('Il cambio turno è spento: nessuno chiede questi controlli. Si accende in', 'The shift change is off: nobody asks for these checks. Switch it on under')}
          «${text('opt_orari_turni_testo')}».
        </p>
      `
    : nothing;

/** Whether a check asks for this machine, by its name or as one of its type. */
const asksFor = (check: string, { name, type }: Pick<Equipment, 'name' | 'type'>) =>
  check === ONE_MACHINE + name || check === MACHINES_OF_TYPE + type;

/** Whether the open store has a machine to read for a check that asks for one, beside one that is going. */
export const findsMachine = (check: string, going?: string) =>
  equipmentRecords.value?.some((one) => one.active && one.id !== going && asksFor(check, one)) ?? true;

/**
 * The fridges in use that no phase asks for: their staff read what a phase lists, and nothing else. Sensors read theirs alone, and
 * other machines are read when they are used.
 */
export function unaskedFridges() {
  const schedule = CONFIG_FASI.value;
  if (!checklistLoaded.value || !isRead(schedule)) return [];
  const checks = phasesOf(state.CURRENT_LOCALE_TYPE, schedule.daily_mode === true)
    .filter((phase) => !isShiftOff(phase))
    .flatMap((phase) => CONFIG_CHECKLISTS.value[phase] ?? []);
  return (equipmentRecords.value ?? []).filter(
    (one) =>
      one.active &&
      one.type === 'freddo' &&
      !one.iot_id &&
      !checks.some(({ type }) => type === ALL_MACHINES || asksFor(type, one)),
  );
}

const PATIENCE = 2000;

/**
 * Says which phases ask for a machine that goes, as far as no other one takes its place. The checklists of a store may come a
 * little later than its machines.
 */
export async function askingPhases(name: string, going: string) {
  await isThereSoon(() => checklistLoaded.value, PATIENCE);
  const machine = equipmentRecords.value?.find(({ id }) => id === going);
  const asking = Object.entries(CONFIG_CHECKLISTS.value).flatMap(([phase, checks]) =>
    checks
      .filter(({ type }) => machine && asksFor(type, machine) && !findsMachine(type, going))
      .map(({ text }) => `${phaseName(phase, CONFIG_FASI.value)}: ${text}`),
  );
  if (!asking.length) return nothing;
  return html`
    <p>
      ${spoken(
        html`⚠️ Queste fasi chiedono "${name}", e non lo chiederanno più:`,
        html`⚠️ These phases ask for "${name}", and will no longer do so:`,
      )}
    </p>
    <ul>${asking.map((one) => html`<li>${one}</li>`)}</ul>
  `;
}
