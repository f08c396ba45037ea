import { html, nothing } from 'lit-html';
import { operations } from '../../ground/operations';
import { partsOfNote } from '../../ordering/ingredients';
import { isVariant } from '../../ordering/lines';
import { courseOf, type Extra, type OrderLine } from '../../ordering/order';
import type { Doubt } from '../../ordering/price-check';
import { nameOfStation } from '../../ordering/stations';
import { spoken } from '../../shell/dictionary';
import { euro, tightEuro } from '../../shell/prices';
import { modificaQtaCarrello } from './adding';
import { assegnaUscitaManuale, assegnaUscitaRiga } from './courses';
import { entry } from './entry';
import type { LineState } from './line-states';
import { notaRigaCarrello } from './variations';

/** On a phone, only one order line is unfolded and shows its buttons. */
interface Unfolding {
  isUnfolded: boolean;
  unfold: () => void;
}

/** An order line with its buttons. `position` is its index in the cart: the screen sorts the lines by course. */
export const cartLine = (
  line: OrderLine,
  position: number,
  state: LineState | undefined,
  isTable: boolean,
  { isUnfolded, unfold }: Unfolding,
  doubt?: Doubt,
) => html`
  <article class="till-line ${isUnfolded ? 'is-unfolded' : ''}" data-position=${position}>
    <header @click=${unfold}>
      <b>${line.nome}</b> <span>${amountOf(line)}</span>
    </header>
    ${doubtMark(doubt)}
    ${details(line, position)}
    ${state ? badge(state, position) : nothing}
    <div class="till-controls">
      <span class="till-quantity">
        <button type="button" aria-label=${spoken('Uno in meno', 'One less')} @click=${(event: Event) => removeOne(event, position)}>-</button>
        <b>${line.qty}</b>
        <button type="button" aria-label=${spoken('Uno in più', 'One more')} @click=${() => modificaQtaCarrello(position, 1)}>+</button>
      </span>
      ${isTable ? courseButtons(line, position) : nothing}
      <button
        type="button"
        title=${spoken('Aggiungi Note', 'Add notes')}
        aria-label=${spoken('Aggiungi Note', 'Add notes')}
        @click=${() => notaRigaCarrello(position)}
      >📝</button>
    </div>
  </article>
`;

/** Warns that an item ordered by a guest is cheaper than on the menu, or has no known price there. */
export const doubtMark = (doubt?: Doubt) =>
  doubt
    ? html`<span class="chip warn">⚠️ ${doubt.menuPrice === undefined ? spoken('Non è nel menu', 'Not on the menu') : `${spoken('Nel menu:', 'On the menu:')} ${euro(doubt.menuPrice)}`}</span>`
    : nothing;

function amountOf({ prezzo, qty, is_ayce_item, is_ayce_drink_inclusa }: OrderLine) {
  if (prezzo > 0) return euro(prezzo * qty);
  return is_ayce_item || is_ayce_drink_inclusa ? spoken('Incluso', 'Included') : '--';
}

const byName = (one: Extra, other: Extra) => one.nome.localeCompare(other.nome);

/** How the dish is prepared: variants such as the dough, then omissions, extras and notes. */
function details({ note, extra_aggiunti = [], qty }: OrderLine, position: number) {
  if (!note && !extra_aggiunti.length) return nothing;
  const { removed, remarks } = partsOfNote(note);
  const extra = (sign: string) => (one: Extra) =>
    html`
    <span>${sign} ${one.nome} ${one.prezzo * qty > 0 ? html`<i>(+${tightEuro(one.prezzo * qty)})</i>` : nothing}</span>
  `;
  return html`
    <button type="button" class="till-details" @click=${() => notaRigaCarrello(position)}>
      ${extra_aggiunti.filter(isVariant).sort(byName).map(extra('🍕'))}
      ${removed.map((part) => html`<span>❌ ${part}</span>`)}
      ${extra_aggiunti
        .filter((one) => !isVariant(one))
        .sort(byName)
        .map(extra('➕'))}
      ${remarks.map((part) => html`<span>⚠️ ${part}</span>`)}
    </button>
  `;
}

function badge(state: LineState, position: number) {
  const { unsent } = state;
  const toBeSent = html`<span class="chip warn">📤 ${unsent} ${spoken('da inviare', 'to be sent')}</span>`;
  if (state.is === 'unsent') return toBeSent;
  return html`${progress(state, position)} ${unsent ? toBeSent : nothing}`;
}

function progress({ is, station }: LineState, position: number) {
  const name = nameOfStation(station).toUpperCase();
  if (is === 'collected') return html`<span class="chip">✔️ ${spoken('Preso', 'Picked up')}</span>`;
  if (is === 'ready')
    return html`
      <button type="button" class="btn till-ready" @click=${() => operations.ritiraSingoloPiatto(position)}>
        🔔 ${spoken('RITIRA PIATTO', 'PICK UP DISH')}
      </button>
    `;
  if (is === 'finished') return html`<span class="chip ok">🔔 ${spoken('Vai in', 'Go to')} ${name}</span>`;
  return html`<span class="chip">⏳ In ${name}</span>`;
}

function courseButtons(line: OrderLine, position: number) {
  const own = courseOf(line);
  return html`
    <span class="till-courses" role="group" aria-label=${spoken('Portata', 'Course')}>
      ${[1, 2, 3, 4].map(
        (course) => html`
          <button type="button" aria-pressed=${own === course} @click=${() => assegnaUscitaRiga(position, course)}>${course}</button>
        `,
      )}
      <button
        type="button"
        aria-pressed=${own > 4}
        aria-label=${(own > 4 ? `${own}: ` : '') + spoken('Altra portata', 'Another course')}
        @click=${() => assegnaUscitaManuale(position)}
      >${own > 4 ? own : '➕'}</button>
    </span>
  `;
}

/** How long "-" is ignored after it has removed an order line, in ms: a double tap would also hit the next line. */
const DOUBLE_TAP_TIME = 400;
let lastRemovedAt = Number.NEGATIVE_INFINITY;

function removeOne({ timeStamp }: Event, position: number) {
  if (timeStamp - lastRemovedAt < DOUBLE_TAP_TIME) return;
  const { length } = entry.CARRELLO_COMANDA;
  modificaQtaCarrello(position, -1);
  if (entry.CARRELLO_COMANDA.length < length) lastRemovedAt = timeStamp;
}
