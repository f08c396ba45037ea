import { html, type TemplateResult } from 'lit-html';
import type { GroupList } from '../ground/group-list';
import { may } from '../ground/rights';
import { showCustomAlert } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';

// Shared parts of views with a list and its form, such as the group's suppliers and products.

/** Returns `true`, and shows a message, if the user may not manage suppliers and products. */
export function isAccessDenied() {
  const turnedAway = !may('manageSuppliersAndProducts');
  if (turnedAway) showCustomAlert(text('js_gp_err_admin'), text('js_gp_accesso_negato'), '🚫');
  return turnedAway;
}

/** The text in place of a list that is empty, still loading or not available. */
export function listNote(list: GroupList<unknown>, notes: { reading: string; none: string; failed: string }) {
  if (list.hasFailed) return html`<p class="notice bad">${notes.failed}</p>`;
  if (list.records.length) return undefined;
  return html`<p class="empty">${list.isRead ? notes.none : notes.reading}</p>`;
}

/** A form's input for one field of a record, with its caption. `name` is the name of the field. */
export const recordField = (name: string, caption: TemplateResult, control = textInput(name)) => html`
  <label class="field"><span>${caption}</span>${control}</label>
`;

const textInput = (name: string) => html`<input name=${name} type="text" autocomplete="off" />`;

/** The buttons of a form for records: they add a record or, while the form has the class `editing`, change one. */
export const formButtons = (
  id: string,
  {
    adds,
    changes,
    cancel,
    cancels = label('js_gp_btn_annulla'),
  }: { adds: TemplateResult; changes: TemplateResult; cancel: () => void; cancels?: TemplateResult },
) => html`
  <div class="toolbar">
    <button id=${id} type="submit" class="btn">
      <span class="sign when-adding">➕</span><span class="when-adding">${adds}</span>
      <span class="when-editing">💾 ${changes}</span>
    </button>
    <button type="button" class="btn btn-quiet when-editing" @click=${cancel}>${cancels}</button>
  </div>
`;

const fieldsOf = (form: HTMLFormElement) =>
  ([...form.elements] as HTMLInputElement[]).filter(({ name }) => name);

/** Returns the values of a form by field name: `null` for an empty field. Disabled fields are left out. */
export const formValues = <Typed>(form: HTMLFormElement) =>
  Object.fromEntries(
    fieldsOf(form)
      .filter(({ disabled }) => !disabled)
      .map(({ name, type, checked, value }) => [name, type === 'checkbox' ? checked : value.trim() || null]),
  ) as Typed;

/** Shows a record in a form. A missing value leaves its field empty. */
export function fillForm(form: HTMLFormElement, record: object) {
  for (const field of fieldsOf(form)) {
    const value = (record as Record<string, unknown>)[field.name];
    if (field.type === 'checkbox') field.checked = value === true;
    else field.value = String(value ?? '');
  }
}
