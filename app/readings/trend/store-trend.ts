import { html } from 'lit-html';
import { element, field, refill } from '../../ground/page';
import { openStore } from '../../ground/state';
import type { Preset } from '../../register/period';
import { showFailure } from '../../shell/dialogs';
import { label, text } from '../../shell/dictionary';
import { CONFIG_MACCHINARI } from '../equipment-record';
import { clearTrend, drawTrend, refreshTrend, trendControls, trendDays } from './trend-panel';

const PANEL = 'local-stats-panel';
const MACHINE = 'graph-machine-select';

export const storeTrendPanel = html`
  <details id=${PANEL} class="fold" @toggle=${refreshStoreTrend}>
    <summary>📊 ${label('reg_analisi_grafica_testo')}</summary>
    <div class="stack">
      <label class="field">
        ${label('reg_sel_macchinario')}
        <select id=${MACHINE} @change=${loadMachineChart}></select>
      </label>
      ${trendControls('graph', loadMachineChart, setGraphPreset)}
    </div>
  </details>
`;

/** If the chart panel is open, updates its list of machines and the chart of the chosen one. */
export function refreshStoreTrend() {
  if (!element<HTMLDetailsElement>(PANEL)!.open) return;
  populateGraphSelect();
  draw(refreshTrend);
}

export function populateGraphSelect() {
  if (!trendDays.graph.days()[0]) trendDays.graph.choose('settimana');
  const machines = Object.keys(CONFIG_MACCHINARI.value).sort();
  refill(MACHINE, [
    ['', text(machines.length ? 'js_sel_macchinario' : 'js_no_macchinari_conf')],
    ...machines.map((name) => [name, name] as const),
  ]);
}

export function loadMachineChart() {
  return draw(drawTrend);
}

async function draw(how: typeof drawTrend | typeof refreshTrend) {
  const store = openStore();
  const machine = CONFIG_MACCHINARI.value[field(MACHINE).value];
  if (!store || !machine) return clearTrend('graph');
  try {
    await how(
      'graph',
      { store, ...machine },
      {
        values: text('js_temp_rilevata'),
        colour: '#3b82f6',
        chlorine: '💧 Cloro (mg/l)',
        degrees: '°C',
      },
    );
  } catch (error) {
    await showFailure(text('js_err_caricamento_grafico'), error, text('js_errore_grafico'), '❌');
  }
}

export function setGraphPreset(preset: Preset) {
  trendDays.graph.choose(preset);
  loadMachineChart();
}
