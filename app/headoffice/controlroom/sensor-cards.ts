import { html, render } from 'lit-html';
import { serverNow } from '../../ground/clock';
import { element } from '../../ground/page';
import { dayAndMonthText, timeText } from '../../shell/dates';
import { label, spoken } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { chargeOf, isOnline, signalOf } from './sensor-health';
import type { Sensor } from './sensor-record';

/** The state of the sensors that measure automatically. */
export const sensorSection = html`
  <details class="fold">
    <summary>📡 ${label('cr_det_iot')}</summary>
    <div id="park-iot-health-grid" class="park-machines"></div>
    <p class="empty">${label('cr_attesa_dati_server')}</p>
  </details>
`;

export function showSensors(sensors: Sensor[]) {
  const now = serverNow().getTime();
  const none = spoken(
    'Nessun sensore IoT sincronizzato al momento.',
    'No IoT sensor is synchronised at the moment.',
  );
  render(
    sensors.length ? sensors.map(safely((sensor) => card(sensor, now))) : html`<p class="empty">${none}</p>`,
    element('park-iot-health-grid')!,
  );
}

const momentOf = (moment: number | undefined) =>
  moment ? `${dayAndMonthText(moment)} ${timeText(moment)}` : 'N/D';

function card(sensor: Sensor, now: number) {
  const { locale_id, macchinario_nome, ultimo_contatto_ts, mac_address } = sensor;
  const online = isOnline(sensor, now);
  return html`
    <article class="park-machine ${online ? 'ok' : 'bad'}">
      <header>
        <p><strong>📡 ${macchinario_nome || spoken('Sconosciuto', 'Unknown')}</strong><br /><small>📍 ${locale_id || 'N/D'}</small></p>
        <span class="chip ${online ? 'ok' : 'bad'}">${online ? 'ONLINE ✅' : 'OFFLINE ❌'}</span>
      </header>
      <p class="small">${spoken('Alimentazione:', 'Power:')} ${power(sensor)}</p>
      <p class="small">
        ${spoken('Segnale Wi-Fi:', 'Wi-Fi Signal:')} ${signal(sensor)}<br />
        <span class="muted">${spoken('Letto il:', 'Read:')} ${momentOf(ultimo_contatto_ts)}</span>
      </p>
      <footer class="muted small" title="MAC Address">MAC: ${mac_address}</footer>
    </article>
  `;
}

function power(sensor: Sensor) {
  const read = momentOf(sensor.ultimo_contatto_batt_ts || sensor.ultimo_contatto_ts);
  if (sensor.usb_collegata === true)
    return html`<b>🔌 ${spoken('Rete USB', 'USB')}</b><br /><span class="muted">${spoken('Aggiornata:', 'Updated:')} ${read}</span>`;
  const { charge, icon, tone } = chargeOf(sensor);
  return html`
    <b class="park-message ${tone}">${icon} Batt: ${charge}% (${sensor.voltaggio_v ?? 0}V)</b><br />
    <span class="muted">${spoken('Letta il:', 'Read:')} ${read}</span>
  `;
}

function signal({ wifi_rssi }: Sensor) {
  if (wifi_rssi === undefined || wifi_rssi === null) return 'N/D';
  const { words, tone } = {
    weak: { words: spoken('Debole', 'Weak'), tone: 'bad' },
    fair: { words: spoken('Discreto', 'Fair'), tone: 'warn' },
    strong: { words: spoken('Ottimo', 'Strong'), tone: 'ok' },
  }[signalOf(wifi_rssi)];
  return html`<b class="park-message ${tone}" title="${spoken('Potenza reale', 'Signal strength')}: ${wifi_rssi} dBm">📶 ${words} (${wifi_rssi} dBm)</b>`;
}
