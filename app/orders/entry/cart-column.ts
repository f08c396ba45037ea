import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { field } from '../../ground/page';
import { isUnknown } from '../../ground/stored';
import { CONFIG_MENU } from '../../menu/menu-record';
import { costOfLines, exact, sumOf } from '../../ordering/account';
import { courseOf, type OrderLine } from '../../ordering/order';
import { doubtsAbout } from '../../ordering/price-check';
import { spoken } from '../../shell/dictionary';
import { visiblePart } from '../../shell/in-sight';
import { euro } from '../../shell/prices';
import { drawWithTapGuard } from '../../shell/stray-taps';
import { CONFIG_COMANDE_PREFS } from '../options/options-record';
import { missingOrders } from '../orders-missing';
import { cartFooter } from './cart-footer';
import { cartLine, doubtMark } from './cart-line';
import { draft } from './draft';
import { entry, isTakeawayEntry, storedOrder } from './entry';
import { lineStates } from './line-states';

/** Estimates how many order lines fit on the screen at most. Each takes up about 85 px, header and footer 215 px. */
const linesPerScreen = () => Math.max(3, Math.ceil((screen.height - 215) / 85));

/** On a phone, only one order line shows its buttons: the one touched or added last. This is its key. */
let unfoldedKey: string | undefined;

/** Forgets which order line was touched: a newly opened order shows the buttons of its last line. */
export const foldLines = () => {
  unfoldedKey = undefined;
};

/** Draws the order lines by course, the table's other charges, and the footer with the next steps. */
export function renderCarrelloPOS(added?: OrderLine) {
  const lines = entry.CARRELLO_COMANDA;
  const states = lineStates();
  const isTable = !isTakeawayEntry();
  const order = storedOrder();
  const { account, formulas } = draft();
  const { covers, seats } = account;
  // The order lines in this dialog lack what others have ordered since it was opened, and still contain what others
  // have removed. The bill considers both.
  const byOthers = exact(sumOf(account.lines, ({ cost }) => cost) - costOfLines(lines));
  const doubts =
    isTable && order
      ? doubtsAbout({ ...order, carrello: lines, formula_ayce: formulas }, CONFIG_MENU.value, covers.perCover)
      : undefined;
  const sortedLines = lines
    .map((line, position) => ({ line, position, course: courseOf(line) }))
    .sort((one, other) => one.course - other.course);
  const shown = visiblePart(sortedLines, linesPerScreen());
  const courses = [...new Set(shown.map(({ course }) => course))];
  const keys = lineKeys(lines);
  if (added) unfoldedKey = keys[lines.indexOf(added)];
  // Keep the buttons at the same order line: a second tap on "+" must not change a line that was just added.
  if (!keys.includes(unfoldedKey!)) unfoldedKey = keys.at(-1);
  const linesOf = (wanted: number) =>
    repeat(
      shown.filter(({ course }) => course === wanted),
      ({ position }) => keys[position],
      ({ line, position }) => {
        const state = states[position];
        const unfolding = {
          isUnfolded: keys[position] === unfoldedKey,
          unfold: () => unfold(keys[position]!, position),
        };
        return cartLine(line, position, state, isTable, unfolding, state && doubts?.lines[position]);
      },
    );
  const isFree = (name: string) => !seats.some(({ nome }) => nome === name);
  const chargeRow = (name: unknown, cost: number) =>
    html`<p class="till-charge"><span>${name}</span> <b>${euro(cost)}</b></p>`;

  const content = html`
    ${courses.map(
      (course) => html`
        ${isTable ? html`<h3>🍽️ ${spoken('PORTATA', 'COURSE')} ${course}</h3>` : nothing}
        ${linesOf(course)}
      `,
    )}
    ${byOthers > 0 ? chargeRow(spoken('👥 Ordinato da altri nel frattempo', '👥 Ordered by others meanwhile'), byOthers) : nothing}
    ${byOthers < 0 ? chargeRow(spoken("👥 Non più nell'ordine", '👥 No longer in the order'), byOthers) : nothing}
    ${seats.map(({ nome, posti, prezzo, cost }) =>
      chargeRow(
        html`♾️ Formula ${nome} (${posti}x ${euro(prezzo)}) ${doubtMark(doubts?.formulas[nome])}`,
        cost,
      ),
    )}
    ${Object.entries(doubts?.formulas ?? {})
      .filter(([name]) => isFree(name))
      .map(([name, doubt]) => chargeRow(html`♾️ Formula ${name} ${doubtMark(doubt)}`, 0))}
    ${
      covers.cost > 0 || doubts?.covers
        ? chargeRow(
            html`🍽️ ${spoken('Coperto', 'Cover')} (${covers.coperti}x ${euro(covers.perCover)}) ${doubtMark(doubts?.covers)}`,
            covers.cost,
          )
        : nothing
    }
    ${isTable && isUnknown(CONFIG_COMANDE_PREFS.value.costo_coperto) ? unknownCharge() : nothing}
  `;
  const nothingYet = spoken(
    'Carrello vuoto. Seleziona i piatti dalla griglia centrale.',
    'Nothing here yet. Choose dishes from the grid.',
  );
  keepFocusOnLine(() =>
    render(
      [missingOrders(), lines.length ? content : html`<p class="muted till-empty">${nothingYet}</p>`],
      field('comanda-righe'),
    ),
  );
  render(cartFooter(account), field('comanda-totali'));
  if (added) scrollToLine(entry.CARRELLO_COMANDA.indexOf(added));
}

/** Shows the buttons of an order line. The lines below it move, so they ignore the second tap of a double tap. */
function unfold(name: string, position: number) {
  unfoldedKey = name;
  drawWithTapGuard(field('comanda-righe'), () => {
    renderCarrelloPOS();
    const line = lineAt(position);
    for (const part of [line?.querySelector('b'), line?.lastElementChild])
      part?.scrollIntoView({ block: 'nearest' });
  });
}

const lineAt = (position: number) => field('comanda-righe').querySelector(`[data-position="${position}"]`);

/** A key for each order line. A line that moves to another course keeps its key, and thus its buttons. */
function lineKeys(lines: OrderLine[]): string[] {
  const found = new Map<string, number>();
  return lines.map(({ id }) => {
    const before = found.get(id) ?? 0;
    found.set(id, before + 1);
    return `${id} ${before}`;
  });
}

const unknownCharge = () => html`
  <p class="till-charge">
    ⚠️
    ${spoken(
      'Il costo del coperto non si può leggere e manca nel totale: correggilo nelle Opzioni.',
      'The cover charge cannot be read and is missing from the total: correct it in the options.',
    )}
  </p>
`;

/** Keeps the focus on an order line that moves to another course, and not on the line that takes its place. */
function keepFocusOnLine(draw: () => void) {
  const control = document.activeElement;
  const line = control?.closest<HTMLElement>('.till-line');
  const position = line?.dataset.position;
  const place = line ? [...line.querySelectorAll('button')].indexOf(control as HTMLButtonElement) : -1;
  draw();
  if (place < 0 || (control!.isConnected && line!.dataset.position === position)) return;
  const now = field('comanda-righe').querySelector(`[data-position="${position}"]`);
  now?.querySelectorAll('button')[place]?.focus({ preventScroll: true });
}

/** Scrolls to the order line that was just added or changed, and highlights it. */
function scrollToLine(position: number) {
  const line = lineAt(position);
  for (const part of [line, line?.querySelector('.till-details')]) part?.scrollIntoView({ block: 'nearest' });
  line?.animate({ backgroundColor: ['var(--accent-soft)', 'var(--surface)'] }, 700);
}
