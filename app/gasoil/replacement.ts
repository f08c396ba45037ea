import { html, nothing, render } from 'lit-html';
import { element, emptyFields, field, refill } from '../ground/page';
import { perStore } from '../ground/state';
import { dateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, richText, spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { lot, serial } from './cylinder-texts';
import { gasStore, LOCAL_GAS_STOCK } from './gas-store';
import { replaceCylinder } from './line-record';
import { type Cylinder, checkIsBulk, inOrder } from './stock';
import type { ConnectedCylinder } from './stock-record';

/** The store's dispensing points; `null` until they have been read. */
export const dispensingPoints = perStore<string[] | null>(() => null);
export const connectedCylinders = perStore<Record<string, ConnectedCylinder>>(() => ({}));

/** The form for replacing a cylinder. A switch adds the old one to the empty cylinders in stock. */
export const replacementForm = html`
  <form id="gas-replacement" class="card stack" novalidate @submit=${saveGasSostituzione}>
    <h2>🔄 ${label('gas_titolo_cambio_testo')}</h2>
    <div id="gas-points" class="gas-points"></div>
    <label class="field">
      ${label('gas_lbl_postazione')}
      <select id="gas-sost-impianto" @change=${showTiles}></select>
    </label>
    <label class="field">
      ${label('gas_lbl_sel_bombola')}
      <select id="gas-sost-bombola"></select>
    </label>
    <button id="btn-save-gas-sost" type="submit" class="btn"><span class="sign">🔌</span> ${label('gas_btn_aggancia_testo')}</button>
    <label class="switch">
      <span>🔄 ${label('gas_genera_vuoto_testo')}<small>${label('gas_genera_vuoto_desc')}</small></span>
      <input id="gas-sost-vuoto" type="checkbox" checked />
    </label>
  </form>
`;

/** Offers the dispensing points as tiles and as a list. */
export function showDispensingPoints() {
  const points = dispensingPoints.value;
  const none = points ? 'js_gas_no_impianti_conf' : 'gas_opt_caricamento_impianti';
  refill('gas-sost-impianto', [
    ['', text(points?.length ? 'js_gas_seleziona_impianto' : none)],
    ...(points ?? []).map((name) => [name, `🔌 ${name}`] as const),
  ]);
  showTiles();
}

function showTiles() {
  const chosen = field('gas-sost-impianto').value;
  render(
    (dispensingPoints.value ?? []).map((name) => tile(name, name === chosen)),
    element('gas-points')!,
  );
}

const tile = (name: string, isChosen: boolean) => html`
  <button type="button" class="tile" aria-pressed=${isChosen} @click=${() => choosePoint(name)}>
    <strong>🔌 ${name}</strong>
    <span class="muted small">${connectedText(connectedCylinders.value[name]) ?? nothing}</span>
  </button>
`;

const connectedText = (connected: ConnectedCylinder | undefined) =>
  connected && `${connected.tipo_gas} • ${lot()}: ${connected.lotto || 'N/D'}`;

function choosePoint(name: string) {
  const select = field('gas-sost-impianto');
  select.value = name;
  // Mark the form as edited by the user: otherwise it is emptied once the previous replacement has been saved.
  select.dispatchEvent(new Event('input', { bubbles: true }));
  showTiles();
  element('btn-save-gas-sost')!.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

const cylindersInStock = (): [gas: string, full: Cylinder[]][] =>
  inOrder(LOCAL_GAS_STOCK.value)
    .filter(([name, { pieni }]) => !checkIsBulk(name) && pieni?.length)
    .map(([name, { pieni }]) => [name, pieni!]);

/** Identifies a cylinder in the dropdown by its data, not by its position: other users change the list. */
const choiceOf = (gas: string, cylinder: Cylinder) => JSON.stringify([gas, cylinder]);

/** Offers the full cylinders, grouped by gas. */
export function renderGasSostituzioniUI() {
  const select = field<HTMLSelectElement>('gas-sost-bombola');
  const chosen = select.value;
  const gases = cylindersInStock();
  const none = gasStore.value ? 'js_gas_no_bomb_mag' : 'js_caricamento';
  select.replaceChildren(
    new Option(text(gases.length ? 'js_gas_opt_sel_bomb' : none), ''),
    ...gases.map(group),
  );
  select.value = chosen;
  if (select.selectedIndex < 0) select.value = '';
}

function group([gas, full]: [string, Cylinder[]]) {
  const options = document.createElement('optgroup');
  options.label = `${gas} (${text('js_gas_disponibili')} ${full.length})`;
  options.append(...full.map((cylinder) => new Option(optionText(cylinder), choiceOf(gas, cylinder))));
  return options;
}

const optionText = ({ lotto, scadenza, matricola }: Cylinder) =>
  [
    `${text('js_gas_lotto')} ${lotto || 'N/D'}`,
    scadenza ? ` - ${text('js_gas_scad')} ${dateText(scadenza)}` : '',
    matricola ? ` [${serial()}: ${matricola}]` : '',
  ].join('');

/** Connects the chosen cylinder to the chosen dispensing point. */
export async function saveGasSostituzione() {
  const store = gasStore.value;
  const point = field('gas-sost-impianto').value.trim();
  const choice = field('gas-sost-bombola').value;
  const leavesEmpty = field('gas-sost-vuoto').checked;
  if (!store || !point || !choice) return showCustomAlert(text('js_gas_err_sost'), text('js_attenzione'));
  const [gas, cylinder] = JSON.parse(choice) as [string, Cylinder];

  const emptyNotice = leavesEmpty
    ? richText(store.isServed ? 'js_gas_si_vuoto_slave' : 'js_gas_si_vuoto', { mag: store.sourceName })
    : text('js_gas_no_vuoto');
  const question = html`
    ${text('js_gas_conf_uso')}<br />
    ${spoken('Tipo', 'Type')}: <b>${gas}</b><br />
    ${text('js_gas_lotto')} <b>${cylinder.lotto || 'N/D'}</b><br />
    ${cylinder.matricola ? html`${spoken('Matricola', 'Serial no.')}: <b>${cylinder.matricola}</b><br />` : nothing}
    <br />${emptyNotice}<br /><br />${text('js_procedere')}
  `;
  if (!(await showCustomConfirm(question, text('js_gas_conf_cambio'), '🔄'))) return;
  const saved = await save({
    button: 'btn-save-gas-sost',
    says: '⏳...',
    write: () => replaceCylinder(store, { gas, cylinder, point, leavesEmpty }),
    empty(form) {
      // Emptying the form also switches "leaves an empty cylinder" on again. If an empty cylinder is not recorded, the
      // store loses its deposit.
      emptyFields(form);
      showTiles();
    },
    failed: (error) => showFailure(text('js_errore_salvataggio'), error, text('js_errore')),
  });
  if (saved) await showCustomAlert(text('js_gas_sost_ok'), text('js_successo'));
}
