import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field, refill, show } from '../ground/page';
import { spoken, text } from '../shell/dictionary';
import { coverFromTaps } from '../shell/stray-taps';
import { CONFIG_MACCHINARI, type Equipment, equipmentRecords, inUse } from './equipment-record';
import { equipmentIcon, limitsText } from './equipment-texts';

const select = () => field<HTMLSelectElement>('haccp-machine-select');

export const chosenMachine = () => select().value;
export const chosenEquipment = (): Equipment | undefined => CONFIG_MACCHINARI.value[chosenMachine()];

/** Chooses equipment as a tap on it does. A name that is not offered leaves none chosen. */
function chooseMachine(name: string) {
  select().value = name;
  if (select().selectedIndex < 0) select().value = '';
  announceChoice();
}

/** Runs each time the screen opens, which begins a new reading. */
export function refillMachineSelect() {
  offerMachines();
  announceChoice();
}

/** Follows a change of the equipment. A reading that is being taken goes on as long as its machine is offered. */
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

/** The equipment in use as tiles: one tap chooses. Without any, nothing can be read. */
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

/** The value can be typed at once, unless a photo has to give it. On a phone the form lies below the tiles. */
export function beginReading(name: string) {
  chooseMachine(name);
  element('reading-form')!.scrollIntoView({ behavior: 'smooth', block: 'start' });
  field('res-temp-input').focus({ preventScroll: true });
  coverFromTaps(element('virtual-keypad')!);
}
