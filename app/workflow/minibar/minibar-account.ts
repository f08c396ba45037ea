import { html } from 'lit-html';
import { dateText } from '../../shell/dates';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import type { Bill } from './minibar';
import { billOf, departedGuestsOf, quantityOf, type RoomRecord, readRoom } from './minibar-record';

/** Shows the minibar bill of a hotel room's guest, and the unpaid bills of earlier guests. */
export async function openMinibarAccount(room: string) {
  try {
    const record = await readRoom(room);
    if (record)
      await showCustomAlert(account(record), spoken(`Conto Minibar: ${room}`, `Minibar Bill: ${room}`), '🍹');
  } catch (error) {
    await showFailure(
      spoken('Errore caricamento conto: ', 'The bill could not be loaded: '),
      error,
      spoken('Errore Tecnico', 'Technical Error'),
      '❌',
    );
  }
}

function account(room: RoomRecord) {
  const bill = billOf(room);
  return html`
    <div class="minibar-account stack">
      <p>
        ${spoken('Ospite Attuale:', 'Current Guest:')}
        <strong>${room.guest || spoken('Ospite Sconosciuto', 'Unknown Guest')}</strong>
        <span class="chip">${stayOf(room)}</span><br />
        ${spoken('Check-Out previsto:', 'Expected Check-Out:')} ${room.checkOut ? dateText(room.checkOut) : 'N/D'}
      </p>
      <h3>${spoken('Addebiti Minibar Maturati:', 'Minibar Charges So Far:')}</h3>
      ${charges(bill)}
      ${chargesOfDeparted(room)}
      <p>
        ${spoken('Totale Pezzi Consumati:', 'Total Pieces Taken:')}
        <strong>${totalOf(bill)}</strong>
      </p>
      <p class="muted small">
        ${spoken(
          'Nota: I consumi vengono aggiornati automaticamente dalla cameriera ai piani durante il rassetto e verranno azzerati eseguendo il Check-Out della camera.',
          'Note: housekeeping updates the consumption while tidying the room; checking out the guest clears it.',
        )}
      </p>
    </div>
  `;
}

const stayOf = ({ isCheckedIn, guest }: RoomRecord) =>
  isCheckedIn
    ? spoken('IN FERMATA', 'STAYING')
    : guest
      ? spoken('IN ARRIVO', 'ARRIVING')
      : spoken('LIBERA', 'VACANT');

const totalOf = (bill: Bill) =>
  quantityOf({
    code: '',
    qty: Object.values(bill).reduce((total, { qty }) => total + qty, 0),
    ...(Object.values(bill).some(({ unread }) => unread !== undefined) && { unread: '?' }),
  });

/** The minibar bills that departed guests have not paid. */
export const chargesOfDeparted = (room: RoomRecord) =>
  departedGuestsOf(room).map(
    ({ ospite, consumo }) => html`
      <h3>
        ${spoken('Trovati dopo la partenza di', 'Found after the departure of')}
        ${ospite || spoken('un ospite precedente', 'an earlier guest')}:
      </h3>
      ${charges(consumo)}
    `,
  );

export const charges = (bill: Bill) =>
  Object.keys(bill).length
    ? html`
        <table>
          <thead>
            <tr><th>${spoken('Prodotto', 'Product')}</th><th>${spoken('Quantità', 'Quantity')}</th></tr>
          </thead>
          <tbody>
            ${Object.entries(bill).map(
              ([name, charge]) => html`
                <tr>
                  <td>${name}<br /><small>${spoken('Cod. Articolo:', 'Item Code:')} ${charge.code || 'N/A'}</small></td>
                  <td>x ${quantityOf(charge)}</td>
                </tr>
              `,
            )}
          </tbody>
        </table>
      `
    : html`<p class="empty">
        ${spoken(
          'Nessuna consumazione registrata durante questa fermata.',
          'Nothing has been taken during this stay.',
        )}
      </p>`;
