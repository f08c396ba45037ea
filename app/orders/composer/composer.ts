import { html, nothing, render } from 'lit-html';
import { element, field, write } from '../../ground/page';
import { isUnknown } from '../../ground/stored';
import { withPortion } from '../../ordering/cart';
import {
  type Choice,
  type ChoiceGroup,
  type ComposedDish,
  chosenIn,
  type DishToCompose,
  isChosen,
  limitReached,
  withOption,
} from '../../ordering/composed';
import type { OrderLine } from '../../ordering/order';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { hasPrice, tightEuro } from '../../shell/prices';
import { dismiss, openSheet, type Sheet } from '../../shell/sheets';
import { isFreeToTakeAway } from '../entry/adding';
import { changedSince, entry, entryChanged } from '../entry/entry';
import { refuseFormulaDish, refuseUnpriced } from '../entry/refusals';
import { choicesOf, composed, isAsBefore, noteOf, priceOf, withFormerChoices } from './composition';
import './composer.css';

const DIALOG = 'modal-pos-componibile';

/** The dialog in which the waiter selects the choices of a composed dish. */
export const composerSheet: Sheet = {
  id: DIALOG,
  heading: html`🧩 ${spokenLabel('Componi:', 'Choices:')} <span id="compose-dish"></span>`,
  close: () => dismiss(DIALOG),
  content: html`
    <div id="compose-choices" class="stack"></div>
    <label class="field">
      <span>${spokenLabel('Note aggiuntive (opzionale):', 'Notes (optional):')}</span>
      <input
        id="compose-note"
        type="text"
        autocomplete="off"
        placeholder="Es. Pane ben tostato..."
        data-english-placeholder="E.g. bread well toasted..."
      />
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => dismiss(DIALOG)}>${spokenLabel('Annulla', 'Cancel')}</button>
      <button id="compose-confirm" type="button" class="btn" @click=${confermaComponibilePOS}></button>
    </div>
  `,
};

interface Composing {
  itemCfg: DishToCompose;
  /** Position of the order line being changed; `undefined` for a new dish. */
  editIndexRiga: number | undefined;
  /** The choices, in the order of selection: those beyond the included number cost extra. */
  selected: Choice[];
}

export const composer = { _COMP_POS_STATE: null as Composing | null };

const lineAt = (position: number | undefined): OrderLine | undefined =>
  position === undefined ? undefined : entry.CARRELLO_COMANDA[position];

export function apriCompositorePiattoPOS(dish: DishToCompose, position?: number) {
  const line = lineAt(position);
  const selected = line ? choicesOf(line) : [];
  composer._COMP_POS_STATE = {
    itemCfg: { ...dish, componibile: withFormerChoices(dish.componibile, selected) },
    editIndexRiga: position,
    selected,
  };
  write('compose-dish', dish.nome);
  field('compose-note').value = line ? noteOf(line) : '';
  renderCompositorePiattoPOS();
  openSheet(DIALOG);
}

export function renderCompositorePiattoPOS() {
  const state = composer._COMP_POS_STATE;
  if (!state) return;
  const { itemCfg, selected } = state;
  const line = lineAt(state.editIndexRiga);
  const dish = itemCfg.componibile;
  render(
    html`${summary(dish, selected.length)} ${dish.gruppi.map((group, place) => choiceGroup(dish, selected, group, place))}`,
    element('compose-choices')!,
  );
  const label = line
    ? html`💾 ${spoken('Aggiorna Piatto', 'Update dish')}`
    : html`<span class="sign">➕</span> ${spoken('Aggiungi al Carrello', 'Add to the order')}`;
  render(html`${label} (${tightEuro(priceOf(itemCfg, selected, line))})`, element('compose-confirm')!);
}

function summary({ max_inclusi: included, prezzo_extra_oltre: beyond }: ComposedDish, count: number) {
  const more = count - included;
  return html`
    <p class="compose-summary" role="status">
      <b>
        ${spoken('Selezionati:', 'Chosen:')} ${Math.min(count, included)} / ${included}
        ${spoken('inclusi', 'included')} ${more > 0 ? `(+${more} extra)` : nothing}
      </b>
      <span>
        ${
          beyond > 0
            ? `${spoken('Oltre', 'Beyond')} ${included}: +${tightEuro(beyond)} ${spoken('cad.', 'each')}`
            : `Max ${included} ${spoken('ingredienti', 'ingredients')}`
        }
      </span>
    </p>
  `;
}

const choiceGroup = (dish: ComposedDish, choices: Choice[], group: ChoiceGroup, place: number) => html`
  <section class="stack">
    <h3>
      ${group.nome}
      ${
        group.max_scelte > 0
          ? html`<span class="chip">Max ${group.max_scelte} (${chosenIn(choices, group)}/${group.max_scelte})</span>`
          : nothing
      }
    </h3>
    <div class="compose-options">
      ${group.opzioni.map((option, position) => {
        const isTaken = isChosen(choices, group, option);
        const isDim = !isTaken && limitReached(dish, choices, group) !== undefined;
        return html`
          <button
            type="button"
            class="btn btn-quiet"
            aria-pressed=${isTaken}
            ?data-dim=${isDim}
            @click=${() => toggleOpzioneComponibilePOS(place, position)}
          >
            ${isTaken ? '✔️' : '➕'} ${option.nome} ${hasPrice(option.supplemento) ? `(+${tightEuro(option.supplemento)})` : nothing}
          </button>
        `;
      })}
    </div>
  </section>
`;

export async function toggleOpzioneComponibilePOS(groupPlace: number, optionPlace: number) {
  const state = composer._COMP_POS_STATE;
  const dish = state?.itemCfg.componibile;
  const group = dish?.gruppi[groupPlace];
  const option = group?.opzioni[optionPlace];
  if (!state || !dish || !group || !option) return;
  const limit = !isChosen(state.selected, group, option) && limitReached(dish, state.selected, group);
  if (limit) return tellLimit(limit, dish, group);
  state.selected = withOption(state.selected, group, option);
  renderCompositorePiattoPOS();
}

const tellLimit = (
  limit: 'group' | 'dish',
  { max_inclusi }: ComposedDish,
  { nome, max_scelte }: ChoiceGroup,
) =>
  limit === 'group'
    ? showCustomAlert(
        spoken(
          html`Puoi scegliere al massimo ${max_scelte} opzione/i in "${nome}".`,
          html`You can choose ${max_scelte} at most in "${nome}".`,
        ),
        spoken('Limite Gruppo', 'Group Limit'),
      )
    : showCustomAlert(
        spoken(
          html`Hai già raggiunto il massimo di ${max_inclusi} ingredienti inclusi.`,
          html`The included ingredients (${max_inclusi}) are all chosen.`,
        ),
        spoken('Limite Raggiunto', 'Limit Reached'),
      );

/** Adds the dish to the order, or changes the order line from which the dialog was opened. */
export async function confermaComponibilePOS() {
  const state = composer._COMP_POS_STATE;
  if (!state) return;
  const { itemCfg, selected } = state;
  const line = lineAt(state.editIndexRiga);
  const { componibile, ...dish } = itemCfg;
  const least = componibile.min_obbligatori;
  if (selected.length < least)
    return showCustomAlert(
      spoken(html`Seleziona almeno ${least} ingredienti.`, html`Choose ${least} or more ingredients.`),
      spoken('Scelta Incompleta', 'Not Complete'),
    );
  const note = field('compose-note').value.trim();
  if (line && note === noteOf(line) && isAsBefore(selected, line)) return dismiss(DIALOG);
  const before = entry.CARRELLO_COMANDA;
  const made = composed(itemCfg, selected, note, line);
  if (isUnknown(made.prezzo)) return refuseUnpriced(dish.nome);
  if (!line && isFreeToTakeAway(dish.id, made.prezzo)) return refuseFormulaDish(dish.nome);
  entry.CARRELLO_COMANDA = line
    ? before.map((other) => (other === line ? { ...line, ...made } : other))
    : withPortion(before, { ...dish, ...made, qty: 1 });
  dismiss(DIALOG);
  entryChanged(changedSince(before));
}
