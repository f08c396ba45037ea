import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { live } from 'lit-html/directives/live.js';
import { element } from '../ground/page';
import { openStore } from '../ground/state';
import { isUnknown } from '../ground/stored';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { isMistyped } from '../shell/mistyped';
import { save } from '../shell/saving';
import { type ListedLabel, masterLabels } from './label-record';
import { effectiveHours, type Hours, hoursIn, type Phase, phasesOf } from './phases';
import { changeOwnHours, dropLabel, usedLabels, useLabel } from './store-label-record';

/** ID of the element where a store chooses its labels and changes their shelf lives. */
export const STORE_LABELS = 'store-labels-config';

export function showStoreLabels() {
  const place = element(STORE_LABELS)!;
  const used = usedLabels.value;
  if (!used || !(masterLabels.isRead || masterLabels.records.length))
    return render(html`<p class="empty">📡 ${text('js_caricamento_corso')}</p>`, place);
  render(
    listed(
      masterLabels.records,
      (record) => row(record, used.get(record.id)),
      text('js_nessun_prodotto_cat'),
    ),
    place,
  );
}

const row = (record: ListedLabel, own: Hours | undefined) => {
  const { id, nome } = record;
  return html`
    <li>
      <label class="switch label-use">
        <span>${nome} <small>${id}</small></span>
        <input
          type="checkbox"
          .checked=${live(own !== undefined)}
          @change=${({ target }: Event) => toggleLocalLabel(id, nome, (target as HTMLInputElement).checked)}
        />
      </label>
      ${own ? ownHours(record, effectiveHours(record, own)) : nothing}
    </li>
  `;
};

/** Draws new input fields when the stored hours change. Saving the old fields would undo a colleague's change. */
const ownHours = (record: ListedLabel, hours: Hours) =>
  keyed(Object.values(hours).join(), hoursForm(record, hours));

/** The store's shelf lives of a product, one for each of its steps in the group's catalogue, such as thawing. */
const hoursForm = (record: ListedLabel, hours: Hours) => html`
  <form class="label-own" data-code=${record.id} novalidate @submit=${() => saveLocalLabelOverride(record.id)}>
    ${phasesOf(record).map(
      (phase) => html`
        <fieldset class="label-hours">
          <legend>${phase.icon} ${phase.inStore ? text(phase.inStore) : spoken(...phase.hint)}</legend>
          <div class="pair">
            ${phase.ready && hoursField(record.id, 'ready', phase.ready, hours)}
            ${hoursField(record.id, phase.id, phase.expiry, hours)}
          </div>
        </fieldset>
      `,
    )}
    <button type="submit" class="btn btn-quiet">💾 ${text('js_salva_pers')}</button>
  </form>
`;

const hoursField = (code: string, kind: Phase['id'] | 'ready', name: keyof Hours, hours: Hours) => html`
  <label class="field">
    <span>${text(kind === 'ready' ? 'js_pronto_h' : 'js_scade_h')}</span>
    <input id="override-${kind}-${code}" name=${name} type="text" autocomplete="off" inputmode="numeric" value=${isUnknown(hours[name]) ? '' : hours[name]!} placeholder=${isUnknown(hours[name]) ? '?' : nothing} />
  </label>
`;

/** Adds a label to the store, or removes it together with the store's own shelf lives. */
export function toggleLocalLabel(code: string, name: string, isUsed: boolean) {
  const store = openStore();
  if (!store) return;
  return save({
    write: () => (isUsed ? useLabel(store, { codice: code, nome: name }) : dropLabel(store, code)),
  });
}

/** Saves this store's own shelf lives for a product. They apply instead of the group's. */
export async function saveLocalLabelOverride(code: string) {
  const store = openStore();
  const form = element(STORE_LABELS)!.querySelector<HTMLFormElement>(`form[data-code="${CSS.escape(code)}"]`);
  if (!store || !form) return;
  const fields = [...form.querySelectorAll('input')];
  if (isMistyped(...fields)) return;
  const typed = Object.fromEntries(fields.map(({ name, value }) => [name, value.trim()]));
  const label = masterLabels.records.find(({ id }) => id === code) ?? {};
  const hours = hoursIn(typed, effectiveHours(label, usedLabels.value?.get(code) ?? {}));
  const saved = await save({
    button: form.querySelector('button')!,
    says: text('js_salvataggio'),
    write: () => changeOwnHours(store, code, hours),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error),
  });
  if (saved) showCustomAlert(text('js_pers_agg'), text('js_successo'));
}
