import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { sheets } from '../allergens/catalogue';
import { typedPrice, typedCount as wholeNumber } from '../ground/numbers';
import { element, field, isDisplayed, refill } from '../ground/page';
import type { ChoiceGroup, Option } from '../ordering/composed';
import { showCustomAlert } from '../shell/dialogs';
import { linguaAttuale, spoken, spokenLabel } from '../shell/dictionary';
import { isMistypedPrice, tellMistyped } from '../shell/mistyped';
import { rowButton } from '../shell/row-button';
import { filterByName, nameOf, rawMaterials, readingFailed } from './catalogue-choice';
import { composition } from './composition-state';
import { amountText, typedAmount, typedCount } from './typed-numbers';

/** The editor for the groups of a composed dish, each with the raw materials it offers. */
export const choiceGroups = html`
  <section class="stack">
    <header class="toolbar">
      <h3 class="push">📂 ${spokenLabel('Gruppi di Scelta (es. Proteine, Contorni, Salse, Crunchy)', 'Groups of choices (e.g. proteins, sides, sauces)')}</h3>
      <button type="button" class="btn btn-quiet" @click=${aggiungiGruppoComponibileAdmin}>
        ➕ ${spokenLabel('Nuovo Gruppo', 'New group')}
      </button>
    </header>
    <div id="comp-groups" class="stack"></div>
  </section>
`;

const groups = () => composition._COMP_ADMIN_STATE?.gruppi ?? [];

/** The raw materials of the company's catalogue. Read once, then kept up to date. */
export async function caricaMateriePrimeCatalogo() {
  if (!sheets.isRead) await sheets.follow();
  return rawMaterials().map((sheet) => ({ id: sheet.id, nome: nameOf(sheet) }));
}

let isWaiting = false;

sheets.whenChanged(() => isWaiting && isDisplayed('comp-groups') && renderGruppiComponibileAdmin());

export function renderGruppiComponibileAdmin() {
  isWaiting = !sheets.isRead;
  const waiting = sheets.hasFailed
    ? readingFailed()
    : spoken('Caricamento Materie Prime dal Catalogo Allergeni...', 'Loading the raw ingredients...');
  const none = spoken(
    'Nessun gruppo configurato. Clicca "➕ Nuovo Gruppo" per iniziare.',
    'No groups yet. Press "➕ New group" to begin.',
  );
  const message = isWaiting ? waiting : groups().length ? undefined : none;
  render(
    message ? html`<p class="empty">${message}</p>` : repeat(groups(), (group) => group, groupCard),
    element('comp-groups')!,
  );
  if (message) return;
  for (const group of groups().keys()) {
    field(`comp-material-${group}`).value = '';
    filtraSelectMateriaPrimaComp(group, '');
  }
}

const typed = (take: (value: string) => void) => (event: Event) =>
  take((event.target as HTMLInputElement).value);

const groupCard = ({ nome, max_scelte, opzioni }: ChoiceGroup, group: number) => html`
  <fieldset class="card stack">
    <legend class="unseen">${nome}</legend>
    <div class="menu-group-head">
      <input
        type="text"
        autocomplete="off"
        aria-label=${spoken('Nome gruppo', 'Name of the group')}
        placeholder=${spoken('Nome gruppo (es. Scegli la Proteina)', 'Name (e.g. Choose your protein)')}
        .value=${live(nome)}
        @change=${typed((value) => aggiornaMetaGruppoComp(group, 'nome', value))}
      />
      <label class="menu-amount">
        ${spoken('Max nel gruppo (0=∞):', 'Max in this group (0=∞):')}
        <input
          type="text" autocomplete="off"
          inputmode="numeric"
          .value=${live(String(max_scelte))}
          @change=${typed((value) => aggiornaMetaGruppoComp(group, 'max_scelte', value))}
        />
      </label>
      <button type="button" class="btn btn-quiet" @click=${() => rimuoviGruppoComponibileAdmin(group)}>🗑️ ${spoken('Gruppo', 'Group')}</button>
    </div>
    ${
      opzioni.length
        ? html`<ul class="menu-options">${repeat(
            opzioni,
            (option) => option,
            (option, position) => optionChip(option, group, position),
          )}</ul>`
        : html`<p class="muted">${spoken('Nessuna materia prima aggiunta in questo gruppo.', 'This group has no ingredients yet.')}</p>`
    }
    <form class="menu-add-option" novalidate @submit=${() => aggiungiOpzioneGruppoComp(group)}>
      <input
        type="search"
        autocomplete="off"
        aria-label=${spoken('Filtra ingrediente', 'Find an ingredient')}
        placeholder=${spoken('🔍 Filtra ingrediente...', '🔍 Search...')}
        .value=${live('')}
        @input=${typed((value) => filtraSelectMateriaPrimaComp(group, value))}
      />
      <select id="comp-material-${group}" aria-label=${spoken('Materia Prima', 'Raw ingredient')}></select>
      <input
        id="comp-supplement-${group}"
        type="text"
        inputmode="decimal"
        autocomplete="off"
        aria-label=${spoken('Supplemento', 'Surcharge')}
        placeholder=${spoken('Suppl. € (0)', 'Extra € (0)')}
        .value=${live('')}
      />
      <button type="submit" class="btn btn-quiet">➕ ${spoken('Aggiungi', 'Add')}</button>
    </form>
  </fieldset>
`;

const optionChip = ({ nome, supplemento }: Option, group: number, position: number) => html`
  <li>
    <span class="push">${nome}</span>
    <label>
      +€
      <input
        type="text"
        inputmode="decimal"
        autocomplete="off"
        aria-label="${spoken('Supplemento', 'Surcharge')}: ${nome}"
        .value=${live(amountText(supplemento))}
        @change=${typed((value) => aggiornaSupplementoOpzioneComp(group, position, value))}
      />
    </label>
    ${rowButton('×', spoken('Rimuovi', 'Remove'), nome, () => rimuoviOpzioneGruppoComp(group, position))}
  </li>
`;

export function aggiungiGruppoComponibileAdmin() {
  groups().push({ nome: 'Nuovo Gruppo', max_scelte: 0, opzioni: [] });
  renderGruppiComponibileAdmin();
}

export function rimuoviGruppoComponibileAdmin(group: number) {
  groups().splice(group, 1);
  renderGruppiComponibileAdmin();
}

export function aggiornaMetaGruppoComp(group: number, of: 'nome' | 'max_scelte', value: string) {
  const changed = groups()[group];
  if (of !== 'nome' && value.trim() && wholeNumber(value) === null)
    return tellMistyped(value).then(renderGruppiComponibileAdmin);
  if (changed) Object.assign(changed, { [of]: of === 'nome' ? value : typedCount(value) });
}

/**
 * What each dropdown of ingredients shows now. It is only refilled after a change: refilling all of them takes a
 * second.
 */
const shownIn = new WeakMap<Element, readonly unknown[]>();

/** Filters the raw materials that can be added to a group, by name. */
export function filtraSelectMateriaPrimaComp(group: number, wanted: string) {
  const list = field(`comp-material-${group}`);
  const shown = [sheets.records, wanted, linguaAttuale];
  if (shownIn.get(list)?.every((part, place) => part === shown[place])) return;
  shownIn.set(list, shown);
  const found = filterByName(rawMaterials(), wanted);
  refill(
    list.id,
    [
      ['', `-- ${spoken('Seleziona Materia Prima', 'Ingredient')} (${found.length}) --`],
      ...found.map((sheet) => [sheet.id, `🧅 ${nameOf(sheet)}`] as const),
    ],
    wanted.trim() && found.length === 1 ? found[0]!.id : undefined,
  );
}

export async function aggiungiOpzioneGruppoComp(group: number) {
  const { opzioni } = groups()[group] ?? {};
  const sheet = rawMaterials().find(({ id }) => id === field(`comp-material-${group}`).value);
  if (!opzioni || !sheet) return;
  if (opzioni.some(({ id_catalogo }) => id_catalogo === sheet.id))
    return showCustomAlert(
      spoken(html`Ingrediente già inserito in questo gruppo.`, html`This group has this ingredient already.`),
      spoken('Attenzione', 'Attention'),
    );
  if (isMistypedPrice(`comp-supplement-${group}`)) return;
  const supplemento = typedAmount(field(`comp-supplement-${group}`).value);
  opzioni.push({ id_catalogo: sheet.id, nome: nameOf(sheet), supplemento });
  renderGruppiComponibileAdmin();
}

export function rimuoviOpzioneGruppoComp(group: number, option: number) {
  groups()[group]?.opzioni.splice(option, 1);
  renderGruppiComponibileAdmin();
}

export function aggiornaSupplementoOpzioneComp(group: number, option: number, value: string) {
  const changed = groups()[group]?.opzioni[option];
  if (value.trim() && typedPrice(value) === null)
    return tellMistyped(value).then(renderGruppiComponibileAdmin);
  if (changed) changed.supplemento = typedAmount(value);
}
