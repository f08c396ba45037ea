import { html, nothing } from 'lit-html';
import { latestOnly } from '../ground/latest';
import { operations } from '../ground/operations';
import { openStore } from '../ground/state';
import { type ListedEquipment, readTrash, restoreFromTrash } from '../readings/equipment-record';
import { whileButtonWorks } from '../shell/busy-button';
import { _resetSysModal, reasonOf, showCustomAlert, whileBusy } from '../shell/dialogs';
import { richText, spoken, text } from '../shell/dictionary';
import { chosenStore } from './target';

/** Only the list that was opened last may return to the console when it is closed. */
const nextList = latestOnly();

/** Shows the chosen store's deleted equipment, which can be restored. */
export async function openTrashPanel() {
  const store = await chosenStore();
  if (!store) return;
  const isLatest = leaveList();
  const title = `${spoken('CESTINO', 'TRASH')}: ${store}`;
  const content = await whileBusy(
    readTrash(store),
    spoken(html`⏳ Caricamento elementi eliminati...`, html`⏳ Loading what was deleted...`),
    title,
    '🗑️',
  ).then(
    (equipment) =>
      equipment.length
        ? html`<ul class="list trash">${equipment.map((machine) => row(machine, store))}</ul>`
        : spoken(
            html`Il cestino di <strong>${store}</strong> è vuoto.`,
            html`The trash of <strong>${store}</strong> is empty.`,
          ),
    (error) => html`${text('js_errore')}${reasonOf(error)}`,
  );
  await showCustomAlert(content, title, '🗑️', spoken('CHIUDI', 'CLOSE'));
  if (isLatest()) operations.openTechPanel();
}

function leaveList() {
  _resetSysModal();
  return nextList();
}

const row = ({ id, name }: ListedEquipment, store: string) => html`
  <li>
    <span><s>${name}</s> <span class="chip bad">${spoken('Eliminato', 'Deleted')}</span></span>
    <button
      type="button"
      class="btn btn-quiet"
      aria-label="${spoken('Ripristina', 'Restore')}: ${name}"
      @click=${({ currentTarget }: Event) =>
        whileButtonWorks(currentTarget as HTMLButtonElement, '⏳...', () =>
          restoreMacchinario(id, name, store),
        )}
    >
      ♻️ ${spoken('RIPRISTINA', 'RESTORE')}
    </button>
  </li>
`;

/** Restores deleted equipment with its former settings, but switched off if another machine in use has its name. */
export async function restoreMacchinario(id: string, name: string, store = openStore()) {
  if (!store) return alert(text('js_err_loc_non_id'));
  let isInUse: boolean;
  try {
    isInUse = await restoreFromTrash(store, id, name);
  } catch (error) {
    return alert(`${text('js_errore_ripristino')}${reasonOf(error as Error)}`);
  }
  leaveList();
  const restored = html`✅ ${richText('js_rip_ok', [name, store])}${isInUse ? nothing : switchedOffNotice()}`;
  await showCustomAlert(restored, text('js_successo'), '✅', text('js_ok_btn'));
  await openTrashPanel();
}

const switchedOffNotice = () =>
  spoken(
    html`<br /><br />È <b>spento</b>: un altro macchinario in uso si chiama così. Cambia nome a uno dei due prima di accenderlo.`,
    html`<br /><br />It is <b>switched off</b>: another machine in use has this name. Rename one of them before you switch it on.`,
  );
