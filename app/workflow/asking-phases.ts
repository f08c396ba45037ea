import { html, nothing } from 'lit-html';
import { equipmentRecords } from '../readings/equipment-record';
import { spoken } from '../shell/dictionary';
import { CONFIG_CHECKLISTS, ONE_MACHINE } from './checks-record';
import { phaseName } from './phase-texts';
import { CONFIG_FASI } from './schedule-record';

/** Whether the open store has a machine of this name to read, beside one that is going. */
export const isThere = (name: string, going?: string) =>
  equipmentRecords.value?.some((one) => one.active && one.name === name && one.id !== going) ?? true;

/** Says which phases ask for a machine that goes, if any do and no other one takes its place. */
export function askingPhases(name: string, going: string) {
  const asking = Object.entries(CONFIG_CHECKLISTS.value).flatMap(([phase, checks]) =>
    checks
      .filter(({ type }) => type === ONE_MACHINE + name)
      .map(({ text }) => `${phaseName(phase, CONFIG_FASI.value)}: ${text}`),
  );
  if (!asking.length || isThere(name, going)) return nothing;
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
