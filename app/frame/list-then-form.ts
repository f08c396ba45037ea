import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { label } from '../shell/dictionary';

interface Managed {
  /** What is there already, below its heading. */
  list: TemplateResult;
  /** Where something is added to the list, or changed. */
  form: TemplateResult;
  /** What the button says that leads to the form where both do not fit beside each other. */
  add?: TemplateResult;
  /** Ends the change of a record, where the form is at one: whoever adds another would write it over the first. */
  endChange?: () => unknown;
}

/** What is managed: `listThenForm({ list, form, add })` puts the form beside its list, on a narrow page below it. */
export const listThenForm = ({ list, form, add = label('opt_btn_agg_testo'), endChange }: Managed) => html`
  <div class="managed">
    <div class="stack">
      ${list}
      <div class="managed-add">
        <button type="button" class="btn" @click=${leadToForm(endChange)}><span class="sign">➕</span> ${add}</button>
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
  (endChange: Managed['endChange']) =>
  ({ currentTarget }: Event) => {
    endChange?.();
    goToForm((currentTarget as Element).closest('.managed')!.querySelector('form')!);
  };

/** Brings a form into sight, for whoever has pressed a record of its list, and lets the keyboard go on there. */
export function goToForm(form: HTMLElement) {
  form.tabIndex = -1;
  form.focus({ preventScroll: true });
  form.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
