import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { field } from '../../ground/page';
import { isUnknown } from '../../ground/stored';
import { CONFIG_MENU } from '../../menu/menu-record';
import { costOfLines, exact, sumOf } from '../../ordering/account';
import { courseOf, type OrderLine } from '../../ordering/order';
import { doubtsAbout } from '../../ordering/price-check';
import { spoken } from '../../shell/dictionary';
import { inSight } from '../../shell/in-sight';
import { euro } from '../../shell/prices';
import { drawUnderFingers } from '../../shell/stray-taps';
import { CONFIG_COMANDE_PREFS } from '../options/options-record';
import { missingOrders } from '../orders-missing';
import { cartFooter } from './cart-footer';
import { cartLine, doubtMark } from './cart-line';
import { draft } from './draft';
import { entry, isTakeawayEntry, storedOrder } from './entry';
import { lineStates } from './line-states';

/** More lines than are in sight: each is two rows high, and the till's head and foot stand on the same screen. */
const screenful = () => Math.max(3, Math.ceil((screen.height - 215) / 85));

/** The name of the line that has its buttons: it was touched last, or has the last dish. */
let touched: string | undefined;

/** Begins another order: its last line is the one with its buttons. */
export const foldLines = () => {
  touched = undefined;
};

/** Draws the order: its lines by course, what the table pays beside them, and what can be done next. */
export function renderCarrelloPOS(added?: OrderLine) {
  const lines = entry.CARRELLO_COMANDA;
  const states = lineStates();
  const isTable = !isTakeawayEntry();
  const order = storedOrder();
  const { account, formulas } = draft();
  const { covers, seats } = account;
  // The lines are those of this device. What others have changed since is on the bill, too: they may have closed the order.
  const byOthers = exact(sumOf(account.lines, ({ cost }) => cost) - costOfLines(lines));
  const doubts =
    isTable && order
      ? doubtsAbout({ ...order, carrello: lines, formula_ayce: formulas }, CONFIG_MENU.value, covers.perCover)
      : undefined;
  const served = lines
    .map((line, position) => ({ line, position, course: courseOf(line) }))
    .sort((one, other) => one.course - other.course);
  const shown = inSight(served, screenful());
  const courses = [...new Set(shown.map(({ course }) => course))];
  const names = ownNames(lines);
  if (added) touched = names[lines.indexOf(added)];
  // It keeps its buttons: where "+" adds a new line, the second tap would meet the name of that one.
  if (!names.includes(touched!)) touched = names.at(-1);
  const linesOf = (wanted: number) =>
    repeat(
      shown.filter(({ course }) => course === wanted),
      ({ position }) => names[position],
      ({ line, position }) => {
        const state = states[position];
        const unfolding = {
          isUnfolded: names[position] === touched,
          unfold: () => unfold(names[position]!, position),
        };
        return cartLine(line, position, state, isTable, unfolding, state && doubts?.lines[position]);
      },
    );
  const isFree = (name: string) => !seats.some(({ nome }) => nome === name);
  const fixed = (name: unknown, cost: number) =>
    html`<p class="till-charge"><span>${name}</span> <b>${euro(cost)}</b></p>`;

  const content = html`
    ${courses.map(
      (course) => html`
        ${isTable ? html`<h3>🍽️ ${spoken('PORTATA', 'COURSE')} ${course}</h3>` : nothing}
        ${linesOf(course)}
      `,
    )}
    ${byOthers > 0 ? fixed(spoken('👥 Ordinato da altri nel frattempo', '👥 Ordered by others meanwhile'), byOthers) : nothing}
    ${byOthers < 0 ? fixed(spoken("👥 Non più nell'ordine", '👥 No longer in the order'), byOthers) : nothing}
    ${seats.map(({ nome, posti, prezzo, cost }) =>
      fixed(html`♾️ Formula ${nome} (${posti}x ${euro(prezzo)}) ${doubtMark(doubts?.formulas[nome])}`, cost),
    )}
    ${Object.entries(doubts?.formulas ?? {})
      .filter(([name]) => isFree(name))
      .map(([name, doubt]) => fixed(html`♾️ Formula ${name} ${doubtMark(doubt)}`, 0))}
    ${
      covers.cost > 0 || doubts?.covers
        ? fixed(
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
  keepingLine(() =>
    render(
      [missingOrders(), lines.length ? content : html`<p class="muted till-empty">${nothingYet}</p>`],
      field('comanda-righe'),
    ),
  );
  render(cartFooter(account), field('comanda-totali'));
  if (added) bringIntoSight(entry.CARRELLO_COMANDA.indexOf(added));
}

/** Shows the buttons of a line whose name was touched, below that name. No second tap falls on what has moved there. */
function unfold(name: string, position: number) {
  touched = name;
  drawUnderFingers(field('comanda-righe'), () => {
    renderCarrelloPOS();
    const line = lineAt(position);
    for (const part of [line?.querySelector('b'), line?.lastElementChild])
      part?.scrollIntoView({ block: 'nearest' });
  });
}

const lineAt = (position: number) => field('comanda-righe').querySelector(`[data-position="${position}"]`);

/**
 * By these each line keeps its buttons, and takes them along to another course: the second tap of a double tap would send the next dish
 * after it.
 */
function ownNames(lines: OrderLine[]): string[] {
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

/** A line that moves to another course takes the focus along: it would be on the line that has come in its place. */
function keepingLine(draw: () => void) {
  const control = document.activeElement;
  const line = control?.closest<HTMLElement>('.till-line');
  const position = line?.dataset.position;
  const place = line ? [...line.querySelectorAll('button')].indexOf(control as HTMLButtonElement) : -1;
  draw();
  if (place < 0 || (control!.isConnected && line!.dataset.position === position)) return;
  const now = field('comanda-righe').querySelector(`[data-position="${position}"]`);
  now?.querySelectorAll('button')[place]?.focus({ preventScroll: true });
}

/** Shows whoever taps dishes where the last one has gone, and how it is to be prepared. */
function bringIntoSight(position: number) {
  const line = lineAt(position);
  for (const part of [line, line?.querySelector('.till-details')]) part?.scrollIntoView({ block: 'nearest' });
  line?.animate({ backgroundColor: ['var(--accent-soft)', 'var(--surface)'] }, 700);
}
