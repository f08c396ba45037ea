import { costOfFormula, costOfLines, unpaidSeats } from '../ordering/bill';
import { type Category, NO_STATION, stationOf } from '../ordering/menu';
import { courseOf, type FormulaEntry, type Order, type OrderLine } from '../ordering/order';
import { coverCharge, type ServiceOptions } from '../ordering/service-options';

/** What a table has ordered, what of it is paid online, and what is still due. */
export interface Bill {
  formulas: (FormulaEntry & { nome: string; cost: number })[];
  covers: number;
  total: number;
  paid: number;
  due: number;
}

export function billOf(order: Order, options: Partial<ServiceOptions>): Bill {
  const isPaid = (line: OrderLine) => Boolean(line.pagato_online);
  const formulas = Object.entries(order.formula_ayce)
    .map(([nome, entry]) => ({ ...entry, nome, cost: costOfFormula(entry) }))
    .filter(({ cost }) => cost > 0);
  const covers = coverCharge(options) * order.coperti;
  const parts: [cost: number, isPaid: boolean][] = [
    [covers, order.carrello.some(isPaid)],
    ...formulas.flatMap(({ nome, posti, prezzo_unitario, cost }): [number, boolean][] => {
      const unpaid = unpaidSeats(nome, posti, order) * prezzo_unitario;
      return [
        [cost - unpaid, true],
        [unpaid, false],
      ];
    }),
    ...order.carrello.map((line): [number, boolean] => [costOfLines([line]), isPaid(line)]),
  ];
  const sum = (counts: (isPaid: boolean) => boolean) =>
    parts.reduce((total, [cost, isPaid]) => (counts(isPaid) ? total + cost : total), 0);
  return {
    formulas,
    covers,
    total: sum(() => true),
    paid: sum((isPaid) => isPaid),
    due: sum((isPaid) => !isPaid),
  };
}

/** How far a dish is, as the guests are told. */
export function stateOf(
  line: OrderLine,
  order: Order,
  { metodo, timeout = 45 }: Partial<ServiceOptions>,
  menu: Category[],
  now: number,
): '✔️ Servito' | '🔔 Pronto / In arrivo al tavolo!' | '⏳ In preparazione' {
  const station = stationOf(menu, line.id, line);
  const isIn = (courses: Order['uscite_smarcate']) => courses[station]?.includes(courseOf(line));
  const isReady = isIn(order.uscite_smarcate) || line.stato_kds === 'pronto';
  // Where nobody says that it was brought, it was brought after a while.
  const since = order.timestamp_modifica;
  const isBrought = metodo === 'automatico' && since > 0 && now - since > timeout * 1000;
  if (
    station === NO_STATION ||
    isIn(order.uscite_consegnate) ||
    line.stato_kds === 'consegnato' ||
    (isReady && isBrought)
  )
    return '✔️ Servito';
  return isReady ? '🔔 Pronto / In arrivo al tavolo!' : '⏳ In preparazione';
}
