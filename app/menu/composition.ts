import { html } from 'lit-html';
import { sheets } from '../allergens/catalogue';
import { element, field, refill, write } from '../ground/page';
import type { ComposedDish } from '../ordering/composed';
import { whileButtonWorks } from '../shell/busy-button';
import { showCustomAlert, showPassingAlert } from '../shell/dialogs';
import { spoken, spokenLabel, text } from '../shell/dictionary';
import { isMistypedCount, isMistypedPrice } from '../shell/mistyped';
import { formatAmount } from '../shell/prices';
import { dismiss, openSheet, type Sheet } from '../shell/sheets';
import { trackEdits } from '../shell/unsaved';
import { dishAt, type PressedDish, withDish } from './changes';
import { choiceGroups, renderGruppiComponibileAdmin } from './choice-groups';
import {
  composedDishes,
  compositionToStore,
  editableCopy,
  newComposition,
  problemOf,
} from './composition-rules';
import { composition } from './composition-state';
import { amountField } from './dialog-parts';
import { CONFIG_MENU } from './menu-record';
import { saveMenuConfigToDB } from './saving';
import { amountText } from './typed-numbers';

const DIALOG = 'modal-admin-componibile';

const count = (id: string, caption: unknown) => html`
  <label class="field">
    <span>${caption}</span>
    <input id=${id} type="text" autocomplete="off" inputmode="numeric" />
  </label>
`;

/** The dialog for a dish's choices: their groups, how many are included, and the price of extras. */
export const compositionDialog: Sheet = {
  id: DIALOG,
  heading: html`🧩 ${spokenLabel('Piatto Componibile:', 'Choices:')} <span id="comp-dish"></span>`,
  close: () => dismiss(DIALOG),
  content: html`
    <p class="muted small">${spokenLabel('Prezzo base: €', 'Price: €')}<span id="comp-price"></span> •
      ${spokenLabel('Ingredienti collegati al Catalogo Allergeni', 'its ingredients come from the allergen catalogue')}</p>
    <label class="switch">
      <span>${spokenLabel('Abilita composizione guidata su POS e Menu Digitale', 'Offer choices at the till and on the digital menu')}</span>
      <input id="comp-on" type="checkbox" />
    </label>
    <div class="menu-add">
      <select id="comp-source" aria-label="Copia gruppi da un altro piatto" data-english-aria-label="Copy the groups of another dish"></select>
      <button type="button" class="btn btn-quiet" @click=${clonaConfigComponibileAdmin}>📋 ${spokenLabel('Copia', 'Copy')}</button>
    </div>
    <div class="menu-counts">
      ${count('comp-included', spokenLabel('Ingredienti Inclusi (es. 4 o 5)', 'Choices included (e.g. 4)'))}
      ${count('comp-least', spokenLabel('Minimo Obbligatorio (0 = libero)', 'At least (0 = none)'))}
      <label class="field">
        <span>${spokenLabel('Extra oltre inclusi € (0 = blocca)', 'Each extra € (0 = no extras)')}</span>
        ${amountField('comp-beyond', ['Extra oltre inclusi €', 'Each extra €'])}
      </label>
    </div>
    ${choiceGroups}
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => dismiss(DIALOG)}>
        ${spokenLabel('Annulla', 'Cancel')}
      </button>
      <button id="btn-save-composition" type="button" class="btn" @click=${salvaConfigComponibileAdmin}>
        💾 ${spokenLabel('Salva Componibile', 'Save')}
      </button>
    </div>
  `,
};

let sources: ReturnType<typeof composedDishes> = [];

export async function apriGestioneComponibileMenu(category: number, position: number) {
  const menu = CONFIG_MENU.value;
  const dish = menu[category]?.prodotti[position];
  const pressed = dishAt(menu, category, position);
  if (!dish || !pressed) return;
  write('comp-dish', dish.nome);
  write('comp-price', formatAmount(dish.prezzo));
  sources = composedDishes(menu, { category, position });
  refill(
    'comp-source',
    [
      ['', spoken('-- Copia gruppi da un altro piatto già configurato --', 'Copy from...')],
      ...sources.map(({ name }, place) => [String(place), name] as const),
    ],
    '',
  );
  edit(pressed, dish.componibile ? editableCopy(dish.componibile) : newComposition());
  openSheet(DIALOG);
  await sheets.follow().catch(console.warn);
}

function edit(dish: PressedDish, composed: ComposedDish) {
  composition._COMP_ADMIN_STATE = { ...composed, dish };
  field('comp-on').checked = composed.attivo;
  field('comp-included').value = String(composed.max_inclusi);
  field('comp-least').value = String(composed.min_obbligatori);
  field('comp-beyond').value = amountText(composed.prezzo_extra_oltre);
  renderGruppiComponibileAdmin();
}

/** Replaces the edited choices by those of another dish. */
export function clonaConfigComponibileAdmin() {
  const source = sources[Number.parseInt(field('comp-source').value, 10)];
  const edited = composition._COMP_ADMIN_STATE;
  if (source && edited) edit(edited.dish, editableCopy(source.componibile));
}

export async function salvaConfigComponibileAdmin() {
  const edited = composition._COMP_ADMIN_STATE;
  if (!edited) return;
  if (isMistypedPrice('comp-beyond') || isMistypedCount('comp-included', 'comp-least')) return;
  const entered = {
    isOn: field('comp-on').checked,
    included: field('comp-included').value,
    least: field('comp-least').value,
    beyond: field('comp-beyond').value,
  };
  const componibile = compositionToStore(entered, edited.gruppi);
  const isTypedOn = trackEdits();
  const groups = JSON.stringify(edited.gruppi);
  await whileButtonWorks('btn-save-composition', spoken('Salvataggio...', 'Saving...'), async () => {
    const isSaved = await saveMenuConfigToDB((menu) => withDish(menu, edited.dish, () => ({ componibile })));
    if (isSaved) showSaved(componibile);
    const dialog = element(DIALOG)!;
    const isEditedOn =
      composition._COMP_ADMIN_STATE !== edited ||
      isTypedOn(dialog) ||
      JSON.stringify(edited.gruppi) !== groups;
    if (isSaved && !isEditedOn && dialog.checkVisibility()) dismiss(DIALOG);
  });
}

/** Confirms the save, and warns of mistakes, such as a dish without choices: users often forget to press "Add". */
function showSaved(dish: ComposedDish) {
  const saved = spoken(
    html`Configurazione piatto componibile salvata!`,
    html`The choices of this dish have been saved.`,
  );
  const problem = problemOf(dish);
  if (!problem) return showPassingAlert(saved, spoken('Salvato', 'Saved'), '🧩');
  return showCustomAlert(html`${saved}<br /><br />⚠️ ${PROBLEMS[problem]()}`, text('js_attenzione'), '⚠️');
}

const PROBLEMS = {
  empty: () =>
    spoken(
      html`<b>Non c'è niente da scegliere:</b> il piatto si ordina così com'è. Ogni ingrediente va aggiunto al suo gruppo con ➕.`,
      html`<b>There is nothing to choose:</b> the dish is ordered as it is. Each ingredient has to be added to its group with ➕.`,
    ),
  off: () =>
    spoken(
      html`<b>La composizione è spenta:</b> il piatto si ordina così com'è, senza scelte.`,
      html`<b>The choices are switched off:</b> the dish is ordered as it is, without them.`,
    ),
  'too many': () =>
    spoken(
      html`<b>Nessuno può ordinare il piatto:</b> il minimo obbligatorio supera le scelte possibili.`,
      html`<b>Nobody can order this dish:</b> it asks for more choices than can be made.`,
    ),
};
