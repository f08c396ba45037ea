import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { openStore } from '../ground/state';
import { type ListedEquipment, readTrash, takeOutOfTrash } from '../readings/equipment-record';
import { whileButtonWorks } from '../shell/busy-button';
import { _resetSysModal, reasonOf, showCustomAlert, whileBusy } from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { chosenStore } from './target';

/** Counts the lists that were opened: one that gives way to the next does not lead back to the console. */
let lists = 0;

/** Shows the equipment that was deleted in the chosen store, and brings any of it back. */
export async function openTrashPanel() {
  const store = await chosenStore();
  if (!store) return;
  const list = leaveList();
  const title = `CESTINO: ${store}`;
  const content = await whileBusy(
    readTrash(store),
    html`⏳ Caricamento elementi eliminati...`,
    title,
    '🗑️',
  ).then(
    (equipment) =>
      equipment.length
        ? html`<ul class="list trash">${equipment.map((machine) => row(machine, store))}</ul>`
        : html`Il cestino di <strong>${store}</strong> è vuoto.`,
    (error) => html`Errore: ${reasonOf(error)}`,
  );
  await showCustomAlert(content, title, '🗑️', 'CHIUDI');
  if (list === lists) operations.openTechPanel();
}

function leaveList() {
  lists++;
  _resetSysModal();
  return lists;
}

const row = ({ id, name }: ListedEquipment, store: string) => html`
  <li>
    <span><s>${name}</s> <span class="chip bad">Eliminato</span></span>
    <button
      type="button"
      class="btn btn-quiet"
      aria-label="Ripristina: ${name}"
      @click=${({ currentTarget }: Event) =>
        whileButtonWorks(currentTarget as HTMLButtonElement, '⏳...', () =>
          restoreMacchinario(id, name, store),
        )}
    >
      ♻️ RIPRISTINA
    </button>
  </li>
`;

/** Brings deleted equipment back into its store, with its former settings. */
export async function restoreMacchinario(id: string, name: string, store = openStore()) {
  if (!store) return alert(text('js_err_loc_non_id'));
  try {
    await takeOutOfTrash(store, id);
  } catch (error) {
    return alert(`${text('js_errore_ripristino')}${reasonOf(error as Error)}`);
  }
  leaveList();
  const restored = html`✅ ${richText('js_rip_ok', [name, store])}`;
  await showCustomAlert(restored, text('js_successo'), '✅', text('js_ok_btn'));
  await openTrashPanel();
}
