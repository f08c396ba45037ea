import { html, render, type TemplateResult } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { field, show, write } from '../../ground/page';
import { CONFIG_MENU, isMenuRead } from '../../menu/menu-record';
import { type OpenOrder, type Order, tableKey } from '../../ordering/order';
import { twoDigits } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { drawVisibleFirst } from '../../shell/in-sight';
import { drawLayer } from '../../shell/layers';
import { openSheet } from '../../shell/sheets';
import { COMANDE_ATTIVE_MAP, openOrder } from '../order-record';
import { reservationsOfToday } from '../room/reservation-record';
import { expectedAtTables } from '../room/reservations';
import { foldLines } from './cart-column';
import { chiudiModaleComanda, DIALOG, stopClock } from './closing';
import { cambiaCopertiComanda } from './covers';
import { renderCategoriePOS } from './dish-grid';
import { beginEntry, entry, entryChanged, isTakeawayEntry } from './entry';

/** The full-screen dialog for taking orders: categories, dishes and the order. Other dialogs open above it. */
export const drawEntryDialog = () =>
  drawLayer(
    DIALOG,
    html`
      <section id="presa-comanda" class="till" role="dialog" aria-modal="true" aria-labelledby="comanda-titolo" tabindex="-1">
        <header>
          <button type="button" class="btn btn-quiet" data-cross @click=${() => chiudiModaleComanda()}>
            🔙 ${spokenLabel('Annulla Esci', 'Leave')}
          </button>
          <h2 id="comanda-titolo"></h2>
          <button id="comanda-coperti" type="button" class="btn btn-quiet" @click=${cambiaCopertiComanda}>
            👥 ${spokenLabel('Coperti:', 'Covers:')} <b id="comanda-coperti-numero"></b>
          </button>
          <span id="comanda-orologio" class="chip">⏱️ <span id="comanda-minuti"></span></span>
        </header>
        <nav id="comanda-categorie" class="till-categories"></nav>
        <div id="comanda-piatti" class="till-dishes"></div>
        <div class="till-order">
          <div id="comanda-righe" class="till-lines"></div>
          <footer id="comanda-totali" class="till-footer"></footer>
        </div>
      </section>
    `,
  );

/**
 * Opens a table with its order. `id` selects one of several orders. For a free table, the number of guests comes from
 * today's reservation.
 */
export function apriTavolo(sala: string, tavolo: string, id?: string) {
  const key = tableKey({ sala, tavolo });
  const order = openOrder(id) ?? COMANDE_ATTIVE_MAP.value[key];
  const reserved = expectedAtTables(reservationsOfToday()).get(key);
  entry.CATEGORIA_POS_ATTIVA = 0;
  openEntry({
    table: { sala, tavolo },
    title: `${spoken('Tavolo', 'Table')} ${tavolo} - ${sala}`,
    covers: order?.coperti ?? (reserved?.coperti || 1),
    order,
  });
}

interface Opening {
  table: Pick<Order, 'sala' | 'tavolo'>;
  title: string | TemplateResult;
  covers?: number;
  order?: OpenOrder;
}

/** Opens the dialog for a table or a takeaway. Takeaways count as tables in a dining room of their own. */
export function openEntry({ table, title, covers = 0, order }: Opening) {
  if (isMenuRead.value && !CONFIG_MENU.value.length)
    return showCustomAlert(
      spoken(
        html`Nessun prodotto disponibile. Prima di prendere una comanda, l'Admin deve configurare il Menu.`,
        html`There is nothing to sell yet. Before an order can be taken, the manager has to set up the menu.`,
      ),
      spoken('Menu Vuoto', 'Empty menu'),
    );
  beginEntry(table, covers, order);
  foldLines();
  const isTable = !isTakeawayEntry();
  render(title, field('comanda-titolo'));
  show('comanda-coperti', isTable);
  show('comanda-orologio', isTable);
  startClock(isTable ? order?.timestamp_invio : undefined);
  drawVisibleFirst(() => {
    renderCategoriePOS();
    entryChanged();
  });
  openSheet(DIALOG, 'presa-comanda');
  for (const list of ['comanda-categorie', 'comanda-piatti', 'comanda-righe']) field(list).scrollTo(0, 0);
}

function startClock(since?: number) {
  stopClock();
  const tick = () => write('comanda-minuti', since ? elapsed(+storeNow() - since) : '00:00');
  tick();
  if (since) entry.TIMER_MODALE_INTERVAL = setInterval(tick, 1000);
}

/** Minutes and seconds, also beyond an hour: `95:10`. */
function elapsed(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return [Math.floor(seconds / 60), seconds % 60].map(twoDigits).join(':');
}
