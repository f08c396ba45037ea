import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import { withBrought } from '../../kitchen/marks';
import { CONFIG_MENU } from '../../menu/menu-record';
import { type FormulaState, roundUnderWay } from '../../ordering/formulas';
import { counterparts } from '../../ordering/lines';
import type { CourseMap, Order, OrderLine } from '../../ordering/order';
import { namesOf } from '../../ordering/sending';
import { showCustomAlert, showCustomConfirm } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { changeOrder } from '../order-record';
import { chiudiModaleComanda } from './closing';
import { hasUnsentChanges } from './draft';
import { entry, entryChanged, isTakeawayEntry, storedOrder } from './entry';
import { storedLines } from './line-states';

/** Marks finished courses as picked up. At a table the dialog then closes, unless something is unsent. */
export async function confermaRitiroPiatti(collected: CourseMap | string) {
  const courses: CourseMap = typeof collected === 'string' ? JSON.parse(collected) : collected;
  const store = openStore();
  const id = entry.ID_COMANDA_ATTUALE;
  if (!store || !id) return;
  const collect = ({ uscite_smarcate, uscite_consegnate, timestamp_modifica }: Order) => {
    // Leaves out courses that the kitchen has reopened meanwhile: it will announce them again once they are ready.
    const taken = Object.entries(courses).map(([station, its]) => [
      station,
      [
        ...new Set([
          ...(uscite_consegnate[station] ?? []),
          ...its.filter((course) => uscite_smarcate[station]?.includes(course)),
        ]),
      ],
    ]);
    return {
      timestamp_modifica,
      uscite_consegnate: { ...uscite_consegnate, ...Object.fromEntries(taken) },
    };
  };
  const isSaved = await save({ write: () => changeOrder(store, id, collect) });
  if (!isSaved || id !== entry.ID_COMANDA_ATTUALE) return;
  entryChanged();
  if (!isTakeawayEntry()) return hasUnsentChanges() ? undefined : chiudiModaleComanda();
  showCustomAlert(
    spoken(
      html`Piatti ritirati! Puoi procedere al pagamento.`,
      html`Dishes picked up! You can take payment now.`,
    ),
    spoken('Ritiro OK', 'Picked up'),
    '🛍️',
  );
}

/** Marks a ready dish as picked up. Other changes in the dialog remain unsent. */
export async function ritiraSingoloPiatto(position: number) {
  const store = openStore();
  const id = entry.ID_COMANDA_ATTUALE;
  const lines = entry.CARRELLO_COMANDA;
  if (!store || !id || !lines[position]) return;
  const collected = (all: OrderLine[]) => {
    const taken = storedLines(lines, all)[position];
    return all.map((line) => (line === taken ? { ...line, stato_kds: 'consegnato' as const } : line));
  };
  const write = () => changeOrder(store, id, ({ carrello }) => ({ carrello: collected(carrello) }));
  if (!(await save({ write })) || id !== entry.ID_COMANDA_ATTUALE) return;
  entry.CARRELLO_COMANDA = collected(entry.CARRELLO_COMANDA);
  entry.CARRELLO_ORIGINALE_JSON = JSON.stringify(collected(JSON.parse(entry.CARRELLO_ORIGINALE_JSON)));
  entryChanged();
}

/** Marks a round of a formula as served. If the kitchen works from paper, only the waiter can do that. */
export async function markRoundServed(formula: FormulaState) {
  const [store, order] = [openStore(), storedOrder()];
  if (!store || !order) return;
  const round = roundUnderWay(order, formula, CONFIG_MENU.value);
  const isServed = await showCustomConfirm(
    spoken(
      html`È già tutto al tavolo? <b>${namesOf(round)}</b><br />Se sì, la cucina non lo prepara più e si può ordinare il giro successivo.`,
      html`Is all of it at the table? <b>${namesOf(round)}</b><br />If so, the kitchen stops preparing it and the next round can be ordered.`,
    ),
    spoken('Giro in Corso', 'Round under way'),
    '🍽️',
    spoken('Sì, è al tavolo', 'Yes, it is there'),
    spoken('Non ancora', 'Not yet'),
  );
  if (!isServed || store !== openStore()) return;
  const write = () =>
    changeOrder(store, order.id, (stored) => {
      // Skip order lines whose portions have changed while the waiter was asked: the waiter has not confirmed those.
      const served = counterparts(round, stored.carrello).filter(
        (line, place) => line?.qty === round[place]!.qty,
      );
      const carrello = stored.carrello.map((line) =>
        served.includes(line) ? { ...line, stato_kds: 'consegnato' as const } : line,
      );
      return { carrello, uscite_consegnate: withBrought({ ...stored, carrello }, CONFIG_MENU.value) };
    });
  if ((await save({ write })) && order.id === entry.ID_COMANDA_ATTUALE) entryChanged();
}
