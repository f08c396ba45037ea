import { html, render } from 'lit-html';
import { element, emptyFields, field } from '../ground/page';
import { openStore, perStore } from '../ground/state';
import { showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { label, type TextKey, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { addName, followNames, type NameList, removeName } from './name-list-record';
import { saveFromDialog } from './save-from-dialog';
import { showLoading } from './screen-head';

interface ManagedNames {
  list: NameList;
  /** Key of the listener for this list of names. A new listener with the same key replaces the previous one. */
  slot: string;
  id: string;
  sign: string;
  placeholder: [italian: string, english: string];
  none: TextKey;
  exists: TextKey;
  question: TextKey;
}

/** A sorted list of names in a store's settings, with a field to add one. */
export function manageNames({ list, slot, id, sign, placeholder, none, exists, question }: ManagedNames) {
  const names = perStore<string[]>(() => []);
  const input = `${id}-new`;

  const show = () =>
    render(
      names.value.length
        ? html`<ul class="list">${names.value.map(row)}</ul>`
        : html`<p class="empty">${text(none)}</p>`,
      element(id)!,
    );
  const row = (name: string, position: number) => html`
    <li>
      <div class="line-text">${sign} ${name}</div>
      ${rowButton('🗑️', text('js_elimina_btn'), name, () => remove(position))}
    </li>
  `;

  /** Listens to the names stored for the store whose settings are open, and shows them. */
  function load() {
    const store = openStore();
    if (!store) return;
    // Hide the previous store's names: the user must neither see them here nor delete them.
    if (!names.value.length) showLoading(id, 'js_caricamento');
    followNames(slot, store, list, (found) => {
      names.value = found;
      show();
    });
  }

  async function add() {
    const store = openStore();
    const name = field(input).value.trim();
    if (!store || !name) return;
    let isNew = !names.value.includes(name);
    const write = async () => {
      isNew = await addName(store, list, name);
    };
    if (isNew)
      await save({
        button: `${id}-add`,
        says: '⏳',
        write,
        empty: (form) => isNew && emptyFields(form),
      });
    if (!isNew) return showCustomAlert(text(exists), text('js_attenzione'), '⚠️');
  }

  /** Removes a name from this list, after a confirmation. Older records that contain the name are kept. */
  async function remove(position: number) {
    const store = openStore();
    const gone = names.value[position];
    if (!store || gone === undefined) return;
    const asked = html`${text(question)}<br /><strong>${gone}</strong>`;
    if (!(await showCustomConfirm(asked, text('js_conferma_eliminazione_tit'), '🗑️'))) return;
    await saveFromDialog({ write: () => removeName(store, list, gone) });
  }

  const card = html`
    <div id=${id}></div>
    <form class="toolbar" @submit=${add}>
      <input
        id=${input}
        type="text"
        autocomplete="off"
        placeholder=${placeholder[0]}
        data-english-placeholder=${placeholder[1]}
      />
      <button id="${id}-add" type="submit" class="btn"><span class="sign">➕</span> ${label('opt_btn_agg_testo')}</button>
    </form>
  `;
  return { names, card, load, show, add, remove };
}
