import { html, nothing } from 'lit-html';
import { isThereSoon } from '../ground/silence';
import { type Equipment, equipmentRecords } from '../readings/equipment-record';
import { spoken } from '../shell/dictionary';
import {
  ALL_MACHINES,
  CONFIG_CHECKLISTS,
  checklistLoaded,
  MACHINES_OF_TYPE,
  ONE_MACHINE,
} from './checks-record';
import { phaseName } from './phase-texts';
import { CONFIG_FASI } from './schedule-record';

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
  if (!checklistLoaded.value) return [];
  const checks = Object.values(CONFIG_CHECKLISTS.value).flat();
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
