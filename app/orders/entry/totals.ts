import { costOfCovers, inCents, unpaidSeats } from '../../ordering/bill';
import type { FormulaState } from '../../ordering/formulas';
import type { Order, OrderLine } from '../../ordering/order';

interface Table {
  sala: string;
  /** Of the dialog. What is stored counts until the order is sent again. */
  covers: number;
  perCover: number;
  lines: Pick<OrderLine, 'prezzo' | 'qty' | 'pagato_online'>[];
  formulas: Pick<FormulaState, 'nome' | 'postiEffettivi' | 'prezzo'>[];
  order?: Order;
}

/** What the table comes to, and how much of it has been paid from the guests' phones. */
export function totalsOf({ sala, covers, perCover, lines, formulas, order }: Table) {
  const coperti = order?.coperti || covers;
  const coverCharge = costOfCovers({ sala, coperti }, perCover);
  const paidLines = order?.carrello.filter(({ pagato_online }) => pagato_online) ?? [];
  const seats = formulas
    .filter(({ postiEffettivi, prezzo }) => postiEffettivi > 0 && prezzo > 0)
    .flatMap(({ nome, postiEffettivi, prezzo }) => {
      const unpaid = unpaidSeats(nome, postiEffettivi, order);
      return [
        { nome, posti: postiEffettivi - unpaid, prezzo, isPaid: true },
        { nome, posti: unpaid, prezzo, isPaid: false },
      ];
    })
    .filter(({ posti }) => posti > 0)
    .map((part) => ({ ...part, cost: part.posti * part.prezzo }));
  const charges = [
    { cost: coverCharge, isPaid: paidLines.length > 0 },
    ...seats,
    ...lines.map(({ prezzo, qty, pagato_online }) => ({
      cost: Math.max(0, prezzo) * qty,
      isPaid: Boolean(pagato_online),
    })),
  ];
  const total = inCents(sum(charges)) / 100;
  const paid = inCents(sum(charges.filter(({ isPaid }) => isPaid))) / 100;
  return { coperti, coverCharge, seats, total, paid, due: (inCents(total) - inCents(paid)) / 100 };
}

const sum = (charges: { cost: number }[]) => charges.reduce((total, { cost }) => total + cost, 0);
