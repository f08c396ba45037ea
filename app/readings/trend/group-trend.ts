import { html } from 'lit-html';
import { field, refill } from '../../ground/page';
import { readSoon } from '../../ground/reading';
import type { Preset } from '../../register/period';
import { showFailure } from '../../shell/dialogs';
import { label, text } from '../../shell/dictionary';
import { storeRecords } from '../../stores/store-record';
import { type EquipmentMap, readEquipment } from '../equipment-record';
import { clearTrend, drawTrend, trendControls, trendDays } from './trend-panel';

const STORE = 'sa-graph-locale-select';
const MACHINE = 'sa-graph-machine-select';

export const groupTrendPanel = html`
  <details id="sa-global-graph-panel" class="fold hidden">
    <summary>📈 ${label('reg_analisi_trend')}</summary>
    <div class="stack">
    <div class="fields">
      <label class="field">
        ${label('reg_sel_store')}
        <select id=${STORE} @change=${onSALocaleSelected}>
          <option value="" data-i18n="reg_caricamento_select"></option>
        </select>
      </label>
      <label class="field">
        ${label('reg_sel_macchinario')}
        <select id=${MACHINE} disabled @change=${drawSuperAdminChart}>
          <option value="" data-i18n="reg_scegli_prima_store"></option>
        </select>
      </label>
    </div>
    ${trendControls('sa-graph', drawSuperAdminChart, setSAGraphPreset)}
    </div>
  </details>
`;

const chosen = (id: string) => field(id).value;

/** Fills the dropdown above the head office's chart with the names of all stores. */
export async function initSAGraphs() {
  refill(STORE, [['', text('js_sel_locale')]]);
  try {
    const stores = (await readSoon(storeRecords())).docs.map((store) => store.id).sort();
    refill(STORE, [['', text('js_sel_locale')], ...stores.map((store) => [store, store] as const)]);
  } catch (error) {
    console.warn('Stores of the group chart:', error);
  }
}

/** The equipment of the chosen store. */
let machines: EquipmentMap = {};

export async function onSALocaleSelected() {
  const store = chosen(STORE);
  clearTrend('sa-graph');
  if (!trendDays['sa-graph'].days()[0]) trendDays['sa-graph'].choose('settimana');
  offerMachines({}, store ? 'js_caricamento_menu' : 'js_scegli_locale_prima');
  if (!store) return;
  try {
    const found = await readEquipment(store);
    if (store !== chosen(STORE)) return;
    offerMachines(found, Object.keys(found).length ? 'js_sel_macchinario' : 'js_no_macchinari_conf');
  } catch (error) {
    await showFailure(text('js_err_carica_macchinari'), error, text('js_errore'), '❌');
  }
}

function offerMachines(
  offered: EquipmentMap,
  instruction:
    | 'js_caricamento_menu'
    | 'js_scegli_locale_prima'
    | 'js_sel_macchinario'
    | 'js_no_macchinari_conf',
) {
  machines = offered;
  const names = Object.keys(offered);
  refill(MACHINE, [['', text(instruction)], ...names.map((name) => [name, name] as const)], '');
  field(MACHINE).disabled = !names.length;
}

export async function drawSuperAdminChart() {
  const machine = machines[chosen(MACHINE)];
  if (!machine) return clearTrend('sa-graph');
  try {
    await drawTrend(
      'sa-graph',
      { store: chosen(STORE), ...machine },
      {
        values: `${text('js_temp_lbl')} ${machine.name}`,
        colour: '#818cf8',
        chlorine: '💧 Cloro',
        degrees: '°',
      },
    );
  } catch (error) {
    await showFailure('Errore: ', error, text('js_errore_grafico'), '❌');
  }
}

export function setSAGraphPreset(preset: Preset) {
  trendDays['sa-graph'].choose(preset);
  drawSuperAdminChart();
}
