import { html, nothing, type TemplateResult } from 'lit-html';
import { dateText, timeText } from '../shell/dates';
import { showCustomAlert, showFailure, whileBusy } from '../shell/dialogs';
import { richText, spoken, type TextKey, text } from '../shell/dictionary';
import { safely } from '../shell/listed';
import { knownDate, lot, serial } from './cylinder-texts';
import { type Load, type Return, readLoads, readReturns } from './delivery-record';
import { gasStore } from './gas-store';

interface History<T> {
  read: (store: string, gas: string) => Promise<T[]>;
  row: (record: T) => TemplateResult;
  icon: string;
  title: TextKey;
  searching: TextKey;
  none: TextKey;
  failed: TextKey;
}

/** Shows the deliveries of a gas, latest first. */
export const showGasCarichiHistory = (gas: string) =>
  showHistory(gas, {
    read: readLoads,
    row: loadRow,
    icon: '📥',
    title: 'js_gas_storico_car',
    searching: 'js_gas_ricerca_carichi',
    none: 'js_gas_no_carichi_tipo',
    failed: 'js_gas_err_storico_car',
  });

/** Shows the returns of a gas to its suppliers, latest first. */
export const showGasResiHistory = (gas: string) =>
  showHistory(gas, {
    read: readReturns,
    row: returnRow,
    icon: '📜',
    title: 'js_gas_storico_resi',
    searching: 'js_gas_ricerca_resi',
    none: 'js_gas_no_reso_tipo',
    failed: 'js_gas_err_storico_resi',
  });

async function showHistory<T>(gas: string, { read, row, icon, title, searching, none, failed }: History<T>) {
  const store = gasStore.value;
  if (!store) return;
  try {
    const records = await whileBusy(read(store.name, gas), text(searching), text('js_gas_archivio'), '📂');
    if (!records.length)
      return await showCustomAlert(richText(none, { tipo: gas }), text('js_gas_storico_vuoto'), '📂');
    await showCustomAlert(
      html`<ul class="list gas-history">${records.map(safely(row))}</ul>`,
      `${text(title)}: ${gas}`,
      icon,
    );
  } catch (error) {
    await showFailure(text(failed), error, text('js_errore'), '❌');
  }
}

const momentText = (moment: number) => (moment ? `${dateText(moment)} - ${timeText(moment)}` : 'N/D');

const loadRow = (load: Load) => html`
  <li>
    <p class="push muted small">ID: ${load.id_documento}</p>
    <strong>+${load.quantita} ${text('js_gas_pz')}</strong>
    <div class="line-text">
      <p><b>${text('js_gas_data_ric')}: ${knownDate(load.data_consegna_reale)}</b></p>
      <p>
        ${text('js_gas_lotto')} ${load.lotto}${load.scadenza ? ` | ${text('js_gas_scad')} ${load.scadenza}` : nothing}${load.matricola ? ` | ${spoken('Matr', 'S/N')}: ${load.matricola}` : nothing}
      </p>
      <p class="muted small">${text('js_gas_registrato_il')} ${momentText(load.timestamp)} • 👤 Op: ${load.operatore}</p>
    </div>
  </li>
`;

const returnRow = (returned: Return) => html`
  <li>
    <p class="push muted small">ID: ${returned.id_documento}</p>
    <strong>-${returned.quantita} ${text('js_gas_pz')}</strong>
    <div class="line-text">
      <p><b>${text('js_gas_reso_a_2')} ${returned.fornitore}</b></p>
      <p>${text('js_gas_bomb_rese')}</p>
      ${returned.dettaglio_bombole.map(
        ({ lotto, matricola }) =>
          html`<p>• ${lot()}: ${lotto}${matricola ? ` (${serial()}: ${matricola})` : nothing}</p>`,
      )}
      <p class="muted small">${momentText(returned.timestamp)} • 👤 Op: ${returned.operatore}</p>
    </div>
  </li>
`;
