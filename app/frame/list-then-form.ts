import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { showCustomConfirm } from '../shell/dialogs';
import { label, spoken } from '../shell/dictionary';
import { trackEdits } from '../shell/unsaved';

interface Managed {
  /** The existing records, with their heading. */
  list: TemplateResult;
  /** The form for adding a record to the list, or for changing one. */
  form: TemplateResult;
  /** Label of the button that leads from the list to the form, if the page is too narrow to show both. */
  add?: TemplateResult;
  /**
   * `isOn` returns whether the form is changing an existing record. `end` cancels that change, so that the user can add
   * a new record.
   */
  change?: { isOn: () => unknown; end: () => unknown };
}

/** Puts a form beside the list that it changes, or below it on a narrow page. */
export const listThenForm = ({ list, form, add = label('opt_btn_agg_testo'), change }: Managed) => html`
  <div class="managed">
    <div class="stack">
      ${list}
      <div class="managed-add">
        <button type="button" class="btn" @click=${openForm(change)}><span class="sign">➕</span> ${add}</button>
      </div>
    </div>
    <div class="managed-form" ${ref(watchForm)}>${form}</div>
  </div>
`;

/** Hides the button that leads to the form while the form is in view. */
function watchForm(form?: Element) {
  const way = form?.parentElement?.querySelector('.managed-add');
  if (way)
    new IntersectionObserver(([seen]) => way.classList.toggle('hidden', seen!.isIntersecting)).observe(form!);
}

const openForm =
  (change: Managed['change']) =>
  async ({ currentTarget }: Event) => {
    const form = (currentTarget as Element).closest('.managed')!.querySelector('form')!;
    if (change?.isOn() && !form.inert) {
      if (hasUnsavedInput(form) && (await staysInForm(form))) return;
      change.end();
    }
    bringIntoSight(form);
  };

/** Tells for each form whether the user has typed in it since it was filled or cleared. */
const editChecks = new WeakMap<HTMLElement, ReturnType<typeof trackEdits>>();
export const markFormFilled = (form: HTMLElement) => void editChecks.set(form, trackEdits());

/** Whether a form has input that is neither saved nor being saved. */
export const hasUnsavedInput = (form: HTMLElement) => !form.inert && editChecks.get(form)?.(form) === true;

/**
 * Asks the user whether to discard a form's input. Returns `true` if the user keeps it. With `isCertain`, keeps the
 * input without asking.
 */
export async function staysInForm(form: HTMLElement, isCertain = false) {
  const goesOn = isCertain || !(await confirmDiscard());
  if (goesOn) bringIntoSight(form);
  return goesOn;
}

const confirmDiscard = () =>
  showCustomConfirm(
    spoken(
      html`Le modifiche che hai scritto non sono ancora salvate. Scartarle?`,
      html`The changes that you have typed are not saved yet. Discard them?`,
    ),
    spoken('Dati non salvati', 'Unsaved data'),
    '✏️',
    spoken('Scarta', 'Discard'),
    spoken('Resta', 'Stay'),
  );

/** Scrolls to a form after a record of the list was loaded into it for editing. */
export function goToForm(form: HTMLElement) {
  markFormFilled(form);
  bringIntoSight(form);
}

/** Scrolls to the form, and moves the focus there. */
function bringIntoSight(form: HTMLElement) {
  form.tabIndex = -1;
  form.focus({ preventScroll: true });
  form.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
