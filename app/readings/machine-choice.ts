import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field, refill, show } from '../ground/page';
import { spoken, text } from '../shell/dictionary';
import { blockTapsOnKeys } from '../shell/stray-taps';
import { CONFIG_MACCHINARI, type Equipment, equipmentRecords, inUse } from './equipment-record';
import { equipmentIcon, limitsText } from './equipment-texts';

const select = () => field<HTMLSelectElement>('haccp-machine-select');

export const chosenMachine = () => select().value;
export const chosenEquipment = (): Equipment | undefined => CONFIG_MACCHINARI.value[chosenMachine()];

/** Selects equipment in the dropdown, and sets up the form for it. An unknown name selects none. */
function chooseMachine(name: string) {
  select().value = name;
  if (select().selectedIndex < 0) select().value = '';
  announceChoice();
}

/**
 * Fills the dropdown of machines, and prepares the form for the selected one. Runs each time the screen for readings
 * opens.
 */
export function refillMachineSelect() {
  offerMachines();
  announceChoice();
}

/** Updates the choices when the equipment changes. A reading that has begun is kept if its machine is still listed. */
export function showMachineChoices() {
  const before = chosenMachine();
  offerMachines();
  if (chosenMachine() === before) showTiles();
  else announceChoice();
}

function offerMachines() {
  const names = inUse(CONFIG_MACCHINARI.value).map(([name]) => [name, name] as const);
  refill('haccp-machine-select', [['', `-- ${text('js_seleziona')} --`], ...names]);
}

const announceChoice = () => select().dispatchEvent(new Event('change', { bubbles: true }));

/** Shows the equipment in use as tiles. Without any, the form is hidden. */
export function showTiles() {
  const machines = inUse(CONFIG_MACCHINARI.value);
  show('reading-form', machines.length > 0);
  const none = equipmentRecords.value
    ? spoken('Nessun macchinario in uso in questo locale.', 'No equipment in use in this store.')
    : text('js_caricamento');
  render(
    machines.length ? repeat(machines, ([name]) => name, tile) : html`<li class="empty">${none}</li>`,
    element('machine-tiles')!,
  );
}

const tile = ([name, equipment]: [string, Equipment]) => html`
  <li>
    <button type="button" class="tile" aria-pressed=${name === chosenMachine()} @click=${() => beginReading(name)}>
      <strong>${equipmentIcon(equipment.type)} ${name}</strong>
      <span class="muted small">${limitsText(equipment)}</span>
    </button>
  </li>
`;

/**
 * Selects a machine, scrolls to the form (below the tiles on a narrow screen) and focuses the value, unless it is
 * locked.
 */
export function beginReading(name: string) {
  chooseMachine(name);
  element('reading-form')!.scrollIntoView({ behavior: 'smooth', block: 'start' });
  field('res-temp-input').focus({ preventScroll: true });
  blockTapsOnKeys(element('virtual-keypad')!);
}
