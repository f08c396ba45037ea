import { html, nothing } from 'lit-html';
import { equipmentIcon } from '../../readings/equipment-texts';
import { spoken, text } from '../../shell/dictionary';
import { goToRilevazioneMachine } from './answers';
import type { PhaseMachine } from './open-phase';

/** A machine in an open phase: its reading, or the button to take one. */
export const machineRow = (name: string, machine: PhaseMachine) => html`
  <li class="machine" data-machine=${name} data-tone=${toneOf(machine)}>
    <span class="push">
      <strong>${equipmentIcon(machine.type)} ${name}</strong>
      <small>${remark(machine)}</small>
    </span>
    ${
      machine.status
        ? html`<span class="measured">${valueText(machine)}${machine.status.is_iot ? html` <span class="chip info">📡 IOT</span>` : nothing}</span>`
        : html`<button type="button" class="btn btn-quiet" aria-label="${text('js_misura')}: ${name}" @click=${() => goToRilevazioneMachine(name)}>${text('js_misura')}</button>`
    }
  </li>
`;

/** A missing photo is only a warning: the machine counts as read. */
const lacksPhoto = ({ photoRule, status }: PhaseMachine) =>
  photoRule === 'MANDATORY' && status !== undefined && !status.hasPhoto && !status.is_iot;

const toneOf = (machine: PhaseMachine) =>
  lacksPhoto(machine) || machine.status?.isAlarm ? 'bad' : machine.status ? 'ok' : nothing;

function remark(machine: PhaseMachine) {
  const { photoRule, status } = machine;
  if (!status) return photoRule === 'MANDATORY' ? spoken('📸 Obblig.', '📸 Required') : '';
  if (status.is_iot) return '📡 Auto';
  if (status.hasPhoto) return '📸 OK';
  return lacksPhoto(machine) ? spoken('⚠️ Manca Foto', '⚠️ No Photo') : '';
}

function valueText({ type, status }: PhaseMachine) {
  const { valore, cloro, ph, isAlarm } = status!;
  const sign = isAlarm ? '⚠️' : '✅';
  if (type === 'spa') return `${sign} T:${valore}° | Cl:${cloro} | pH:${ph}`;
  return `${sign} ${valore}${type === 'olio' ? '%' : '°C'}`;
}
