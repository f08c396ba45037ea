import { html } from 'lit-html';
import { countOnServer, readManyOnServer } from '../ground/bulk';
import { operations } from '../ground/operations';
import { registerRecords } from '../register/register-record';
import { startOfDay } from '../shell/dates';
import { _resetSysModal, showCustomAlert, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { storeRecords } from '../stores/store-record';

const ANOMALY = /NON|ERR|RITARDO/;

/** Shows the number of stores, of all records, and of today's records and anomalies. */
export async function showGlobalAnalytics() {
  _resetSysModal();
  const counting = html`
    ${spoken('Analisi dei log di oggi e calcolo statistiche in corso...', "Reading today's records and counting...")}
    <p>
      <span class="chip info">
        ⚡ ${spoken('Ottimizzazione Firebase Quotas Attiva', 'Firebase Quota Saving Active')}
      </span>
    </p>
  `;
  try {
    const { stores, records, today, anomalies } = await whileBusy(
      readFigures(),
      counting,
      text('js_calcolo_dati'),
      '📊',
    );
    const figure = (sign: string, count: number | string, caption: string) =>
      html`<p class="figure"><b>${sign} ${count}</b> ${caption}</p>`;
    await showCustomAlert(
      html`
        <p class="muted small">
          ${spoken(
            'Monitoraggio in tempo reale ottimizzato per preservare il limite gratuito Firebase (50.000 letture/die).',
            'Live figures that go easy on the free Firebase quota (50,000 reads a day).',
          )}
        </p>
        <div class="group-figures">
          ${figure('🏢', stores, spoken('Store e Mezzi', 'Stores and Vehicles'))}
          ${figure('📚', records, spoken('Documenti Storici', 'Records in All'))}
          ${figure('📝', today, spoken('Operazioni Oggi', 'Operations Today'))}
          ${figure('🚨', anomalies, spoken('Anomalie Oggi', 'Anomalies Today'))}
        </div>
      `,
      spoken('STATISTICHE FIREBASE', 'FIREBASE FIGURES'),
      '📊',
      `🔙 ${text('js_torna_pannello')}`,
    );
  } catch (error) {
    await showFailure(text('js_errore_statistiche'), error, text('js_avviso_default'));
  }
  operations.openTechPanel();
}

async function readFigures() {
  const [stores, today, records] = await Promise.all([
    readManyOnServer({ from: storeRecords() }),
    readManyOnServer({ from: registerRecords(), where: [['timestamp', '>=', startOfDay().getTime()]] }),
    countOnServer({ from: registerRecords() }).catch(() => '+1000'),
  ]);
  const anomalies = today.filter(({ data }) => ANOMALY.test(data.esito)).length;
  return { stores: stores.length, records, today: today.length, anomalies };
}
