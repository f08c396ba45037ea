import { html, nothing } from 'lit-html';
import type { OpenOrder } from '../ordering/order';
import { spoken } from '../shell/dictionary';
import { OrderHasChanged } from './archive-record';

/**
 * Asks whether to close an order, and closes it. If its dishes have changed meanwhile, asks again: the kitchen does not
 * see the dishes of a closed order.
 */
export async function confirmAndClose(
  order: OpenOrder | undefined,
  ask: (order: OpenOrder | undefined, notice: unknown) => Promise<boolean>,
  close: (seen: OpenOrder | undefined) => Promise<unknown>,
): Promise<boolean> {
  let seen = order;
  let notice: unknown = nothing;
  while (await ask(seen, notice)) {
    try {
      await close(seen);
      return true;
    } catch (error) {
      if (!(error instanceof OrderHasChanged)) throw error;
      seen = error.order;
      notice = html`<p class="notice warn">🔔 ${spoken('Nel frattempo è stato ordinato altro.', 'More has been ordered meanwhile.')}</p>`;
    }
  }
  return false;
}
