import { html } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { element, hide, show, write } from '../../ground/page';
import { dayFilter, periods } from '../../register/filters';
import { type Preset, periodFilter } from '../../register/period';
import { endOfDay, startOfDay } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { label, spokenLabel, text } from '../../shell/dictionary';
import type { Equipment } from '../equipment-record';
import { readingsOfMachine } from '../reading-record';
import type { Chart, Line } from './chart';
import { type Trend, trendOf } from './trend';

/** There are two charts, each with its own days: the store's and the head office's. */
type TrendPanel = 'graph' | 'sa-graph';

interface Machine extends Pick<Equipment, 'name' | 'nomi_precedenti' | 'max' | 'type'> {
  store: string;
}

/** Captions and colour, which differ between the store's chart and the head office's. */
interface Look {
  values: string;
  colour: string;
  chlorine: string;
  degrees: string;
}

export const drawn: Record<TrendPanel, Chart | null> = { graph: null, 'sa-graph': null };
const latest: Record<TrendPanel, number> = { graph: 0, 'sa-graph': 0 };

/** A panel's chart, with the filter for its days and the figures below it. */
export const trendControls = (
  panel: TrendPanel,
  redraw: () => void,
  choosePreset: (preset: Preset) => void,
) => {
  const dayTyped = () => {
    trendDays[panel].choose(null);
    redraw();
  };
  return html`
    <div id="${panel}-period" class="filters">
      ${periods(['oggi', 'settimana', 'quindici', 'mese'], choosePreset)}
      ${dayFilter(`${panel}-date-start`, spokenLabel('Dal:', 'From:'), dayTyped)}
      ${dayFilter(`${panel}-date-end`, spokenLabel('Al:', 'To:'), dayTyped)}
    </div>
    <div id="${panel}-area" class="trend-area"></div>
    <div id="${panel}-stats" class="trend-figures hidden">
      <p class="figure"><b id="${panel}-average"></b> ${spokenLabel('Media Periodo', 'Period Average')}</p>
      <p class="figure"><b id="${panel}-peak"></b> ${label('reg_picco_max')}</p>
    </div>
  `;
};

const daysIn = (panel: TrendPanel) =>
  periodFilter(`${panel}-period`, `${panel}-date-start`, `${panel}-date-end`);

/** The days that each chart shows. */
export const trendDays = { graph: daysIn('graph'), 'sa-graph': daysIn('sa-graph') };

/** Removes the chart, or cancels one that is loading. */
export function clearTrend(panel: TrendPanel) {
  latest[panel]++;
  drawn[panel]?.destroy();
  drawn[panel] = null;
  hide(`${panel}-stats`);
}

/** Draws the chart that the user wants, or says that there are no readings. */
export async function drawTrend(panel: TrendPanel, machine: Machine, look: Look) {
  if (!(await refreshTrend(panel, machine, look)))
    showCustomAlert(text('js_nessun_dato_30_gg'), text('js_nessun_dato_titolo'));
}

/** Shows a machine's readings as the panel's chart. Returns `false` if there are none. */
export async function refreshTrend(panel: TrendPanel, machine: Machine, look: Look): Promise<boolean> {
  clearTrend(panel);
  const mine = latest[panel];
  const area = element(`${panel}-area`)!;
  area.ariaBusy = 'true';
  try {
    const [readings, { drawChart }] = await Promise.all([
      readingsOfMachine(
        machine.store,
        [machine.name, ...(machine.nomi_precedenti ?? [])],
        ...periodOf(panel),
      ),
      import('./chart'),
    ]);
    if (mine !== latest[panel]) return true;
    if (!readings.length) return false;
    const trend = trendOf(readings, machine);
    const isOil = machine.type === 'olio';
    const lines = linesOf(trend, look, isOil ? '%' : look.degrees);
    drawn[panel] = drawChart(area, trend.days, trend.moments, lines);
    showFigures(panel, trend, isOil ? '%' : '°C');
    return true;
  } catch (error) {
    if (mine === latest[panel]) throw error;
    return true;
  } finally {
    if (mine === latest[panel]) area.ariaBusy = null;
  }
}

const linesOf = ({ values, chlorine, ph, limit }: Trend, look: Look, unit: string): Line[] => [
  { name: look.values, values, colour: look.colour, filled: true },
  ...(chlorine ? [{ name: look.chlorine, values: chlorine, colour: '#60a5fa' }] : []),
  ...(ph ? [{ name: '🧪 pH', values: ph, colour: '#a855f7' }] : []),
  ...(limit === null
    ? []
    : [
        {
          name: `${text('js_limite_max')} (${limit}${unit})`,
          values: values.map(() => limit),
          colour: '#ef4444',
          dashed: true,
        },
      ]),
];

/** The period of the chart: the days that the user has chosen, or the last 30 days. */
function periodOf(panel: TrendPanel): [from: Date, to: Date] {
  const [first, last] = trendDays[panel].days();
  const now = storeNow();
  return [first ? startOfDay(first) : new Date(+now - 30 * 86_400_000), last ? endOfDay(last) : now];
}

function showFigures(panel: TrendPanel, { average, peak, limit }: Trend, unit: string) {
  write(`${panel}-average`, average === null ? '--' : average.toFixed(1) + unit);
  write(`${panel}-peak`, peak === null ? '--' : peak + unit);
  element(`${panel}-peak`)!.classList.toggle('too-high', limit !== null && peak !== null && peak > limit);
  show(`${panel}-stats`);
}
