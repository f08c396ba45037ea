import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { showCustomConfirm } from '../shell/dialogs';
import { label, spoken } from '../shell/dictionary';
import { fromNowOn } from '../shell/unsaved';

interface Managed {
  /** What is there already, below its heading. */
  list: TemplateResult;
  /** Where something is added to the list, or changed. */
  form: TemplateResult;
  /** What the button says that leads to the form where both do not fit beside each other. */
  add?: TemplateResult;
  /** Whether the form is at the change of a record, and what ends that: whoever adds another would write it over the first. */
  change?: { isOn: () => unknown; end: () => unknown };
}

/** What is managed: `listThenForm({ list, form, add })` puts the form beside its list, on a narrow page below it. */
export const listThenForm = ({ list, form, add = label('opt_btn_agg_testo'), change }: Managed) => html`
  <div class="managed">
    <div class="stack">
      ${list}
      <div class="managed-add">
        <button type="button" class="btn" @click=${leadToForm(change)}><span class="sign">➕</span> ${add}</button>
      </div>
    </div>
    <div class="managed-form" ${ref(watchForm)}>${form}</div>
  </div>
`;

/** The way to the form stands there only while the form is out of sight. */
function watchForm(form?: Element) {
  const way = form?.parentElement?.querySelector('.managed-add');
  if (way)
    new IntersectionObserver(([seen]) => way.classList.toggle('hidden', seen!.isIntersecting)).observe(form!);
}

const leadToForm =
  (change: Managed['change']) =>
  async ({ currentTarget }: Event) => {
    const form = (currentTarget as Element).closest('.managed')!.querySelector('form')!;
    if (change?.isOn() && !form.inert) {
      if (isTypedIn(form) && (await goesOnTyping(form))) return;
      change.end();
    }
    bringIntoSight(form);
  };

/** Tells of each form whether somebody has typed in it since it got its record, or was emptied. */
const typedIn = new WeakMap<HTMLElement, ReturnType<typeof fromNowOn>>();
export const noteFilled = (form: HTMLElement) => void typedIn.set(form, fromNowOn());

/** Whether something stands in a form that is neither saved nor on its way. */
export const isTypedIn = (form: HTMLElement) => !form.inert && typedIn.get(form)?.(form) === true;

/** Leads back to what was typed whoever has only looked at the list, which is asked unless it is certain. */
export async function goesOnTyping(form: HTMLElement, isCertain = false) {
  const goesOn = isCertain || !(await mayDropTyped());
  if (goesOn) bringIntoSight(form);
  return goesOn;
}

const mayDropTyped = () =>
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

/** Leads to a form whoever has pressed a record of its list, once it holds that. */
export function goToForm(form: HTMLElement) {
  noteFilled(form);
  bringIntoSight(form);
}

/** Lets the keyboard go on there, too. */
function bringIntoSight(form: HTMLElement) {
  form.tabIndex = -1;
  form.focus({ preventScroll: true });
  form.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
