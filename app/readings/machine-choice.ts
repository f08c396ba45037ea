import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { element, field, goOnAt, refill, show } from '../ground/page';
import { spoken, text } from '../shell/dictionary';
import { needsKeypad } from '../shell/typing';
import { CONFIG_MACCHINARI, type Equipment, equipmentRecords, inUse } from './equipment-record';
import { equipmentIcon, limitsText } from './equipment-texts';
import { readOnRound } from './hand-off';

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
      <span class="muted small">${roundMark(name)}${limitsText(equipment)}</span>
    </button>
  </li>
`;

/** Beside its limits a tick would say that what is too warm is fine. */
function roundMark(name: string) {
  const read = readOnRound(name);
  return read ? (read.isAlarm ? '⚠️ ' : '✅ ') : nothing;
}

/** On a phone the form lies below the tiles; where there is a real keyboard the value can be typed at once. */
export function beginReading(name: string) {
  chooseMachine(name);
  element('reading-form')?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  if (matchMedia('(pointer: fine)').matches && !needsKeypad())
    field('res-temp-input').focus({ preventScroll: true });
}

/** Leads to the next machine of a round, after the one that was just read. Without one the round is over. */
export function goToNextMachine(before: string): boolean {
  const names = inUse(CONFIG_MACCHINARI.value).map(([name]) => name);
  const next = nextAfter(before, names, (name) => !readOnRound(name));
  if (next === undefined) return false;
  chooseMachine('');
  goOnAt('#mode-rilevazione > h1');
  element('machine-tiles')!.children[names.indexOf(next)]?.scrollIntoView({ block: 'center' });
  return true;
}

/** The next one that is left in a list, which goes on at its beginning. */
export function nextAfter<T>(before: T, all: T[], isLeft: (one: T) => boolean): T | undefined {
  const place = all.indexOf(before) + 1;
  return [...all.slice(place), ...all.slice(0, place)].find(isLeft);
}
