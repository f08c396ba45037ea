import type { OrderLine } from '../ordering/order';

/** Sends the tickets of an order to the printers of its stations, as this device is set up to. */
export async function smistaStampaFisica(
  _lines: OrderLine[],
  _room: string,
  _table: string,
  _operator: string,
  _note: string,
  _kind: 'comanda' | 'chiamata',
): Promise<void> {
  // A device on which nobody has chosen a way to print prints nothing.
}
