import { html } from 'lit-html';
import { field, write } from '../../ground/page';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, type TextKey, text } from '../../shell/dictionary';
import { figure } from './figure';
import type { Unit, UnitKind } from './units';

/** A figure for stores, hotel rooms, pools or vans: how many work today (`working`), or how many do not. */
interface Counter {
  kind: UnitKind;
  working: boolean;
  value: string;
  box: string;
  caption: TextKey;
  icon: string;
  mark: string;
  title: () => string;
  none: () => string;
}

const COUNTERS: Counter[] = [
  {
    kind: 'stores',
    working: true,
    value: 'park-kpi-active',
    box: 'kpi-active-box',
    caption: 'cr_store_op',
    icon: '🏢',
    mark: '✅',
    title: () => text('js_store_operativi'),
    none: () => text('js_nessuno_store_op'),
  },
  {
    kind: 'stores',
    working: false,
    value: 'park-kpi-closed',
    box: 'kpi-closed-box',
    caption: 'cr_store_chiusi',
    icon: '⛔',
    mark: '💤',
    title: () => text('js_store_chiusi'),
    none: () => text('js_tutti_store_op'),
  },
  {
    kind: 'rooms',
    working: true,
    value: 'park-kpi-active-rooms',
    box: 'kpi-active-rooms-box',
    caption: 'cr_rooms_op',
    icon: '🛏️',
    mark: '✅',
    title: () => spoken('Rooms Operative', 'Rooms Open'),
    none: () => spoken('Nessuna struttura ricettiva operativa.', 'No rooms open.'),
  },
  {
    kind: 'rooms',
    working: false,
    value: 'park-kpi-closed-rooms',
    box: 'kpi-closed-rooms-box',
    caption: 'cr_rooms_chiuse',
    icon: '⛔',
    mark: '💤',
    title: () => spoken('Rooms Chiuse', 'Rooms Closed'),
    none: () => spoken('Tutte le strutture ricettive sono attive.', 'All rooms are open.'),
  },
  {
    kind: 'pools',
    working: true,
    value: 'park-kpi-active-spa',
    box: 'kpi-active-spa-box',
    caption: 'cr_spa_op',
    icon: '🏊',
    mark: '🏊',
    title: () => spoken('Piscine Operative', 'Pools Open'),
    none: () => spoken('Nessuna piscina operativa.', 'No pool is open.'),
  },
  {
    kind: 'pools',
    working: false,
    value: 'park-kpi-closed-spa',
    box: 'kpi-closed-spa-box',
    caption: 'cr_spa_chiuse',
    icon: '⛔',
    mark: '💤',
    title: () => spoken('Piscine Chiuse', 'Pools Closed'),
    none: () => spoken('Tutte le piscine sono operative.', 'All pools are open.'),
  },
  {
    kind: 'vans',
    working: true,
    value: 'park-kpi-active-mezzi',
    box: 'kpi-active-mezzi-box',
    caption: 'cr_mezzi_op',
    icon: '✅',
    mark: '🚚',
    title: () => text('js_mezzi_corsa'),
    none: () => text('js_nessun_mezzo_mov'),
  },
  {
    kind: 'vans',
    working: false,
    value: 'park-kpi-closed-mezzi',
    box: 'kpi-closed-mezzi-box',
    caption: 'cr_mezzi_chiusi',
    icon: '⛔',
    mark: '🛑',
    title: () => text('js_mezzi_fermi'),
    none: () => text('js_tutti_mezzi_viaggio'),
  },
];

/** The stores, hotel rooms, pools and vans at the last refresh. */
let units: Partial<Record<UnitKind, Unit[]>> = {};

const countedBy = ({ kind, working }: Counter) =>
  (units[kind] ?? []).filter(({ isWorking }) => isWorking === working);

/** The figures that show how many stores, hotel rooms, pools and vans work today, and how many do not. */
export const unitCounters = html`
  <section class="park-figures park-units">
    ${COUNTERS.map((counter) => figure({ ...counter, open: () => openUnits(counter) }))}
  </section>
`;

/** Updates the figures for the kinds in `found`, such as pools. If the company has none of a kind, shows "OFF". */
export function showUnits(found: Partial<Record<UnitKind, Unit[]>>) {
  units = { ...units, ...found };
  for (const counter of COUNTERS) {
    const all = units[counter.kind];
    if (!all) continue;
    const count = countedBy(counter).length;
    field<HTMLButtonElement>(counter.box).disabled = !all.length;
    write(counter.value, !all.length ? 'OFF' : counter.working ? `${count} / ${all.length}` : String(count));
  }
}

function openUnits(counter: Counter) {
  const { title, icon, mark, none, working } = counter;
  const counted = countedBy(counter);
  const list = counted.length
    ? html`<ul class="park-list ${working ? '' : 'muted'}">${counted.map(({ name }) => html`<li>${mark} ${name}</li>`)}</ul>`
    : html`${none()}`;
  showCustomAlert(list, title(), icon, text('js_ok_btn'));
}
