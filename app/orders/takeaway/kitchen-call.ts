import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import type { OpenOrder } from '../../ordering/order';
import { showPassingAlert } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { changeOrder } from '../order-record';
import { tellOfCustomer } from './kitchen-tickets';

/** Tells the kitchen that a customer has come. */
export async function chiamaAsportoVeloce(id: string) {
  const store = openStore();
  if (!store) return;
  const print = (order: OpenOrder) => tellOfCustomer(store, order);
  const write = () => changeOrder(store, id, () => ({ forza_chiamata_asporto: true }), print);
  if (!(await save({ write }))) return;
  showPassingAlert(
    spoken(
      html`La cucina è stata avvisata che il cliente è arrivato!`,
      html`The kitchen knows now that the customer is here!`,
    ),
    spoken('Avviso Inviato', 'Kitchen told'),
    '🔔',
  );
}
