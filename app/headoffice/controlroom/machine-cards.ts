import { html, nothing, render, type TemplateResult } from 'lit-html';
import { element, write } from '../../ground/page';
import { timeText } from '../../shell/dates';
import { label, spoken, text } from '../../shell/dictionary';
import { safely } from '../../shell/listed';
import { openRecord } from '../register/open-detail';
import { alarmsOf, type Family, type MachineState } from './machines';

const GRIDS: { family: Family; id: string; icon: string; caption: TemplateResult; none: () => string }[] = [
  {
    family: 'cold',
    id: 'park-fridges-grid',
    icon: '❄️',
    caption: label('cr_det_frigo'),
    none: () => text('js_nessun_dato_30_gg'),
  },
  {
    family: 'pool',
    id: 'park-spa-grid',
    icon: '🏊',
    caption: label('cr_det_spa'),
    none: () => spoken('Nessun parametro registrato.', 'No values recorded.'),
  },
  {
    family: 'oil',
    id: 'park-fryers-grid',
    icon: '🍟',
    caption: label('cr_det_olio'),
    none: () => text('js_nessun_dato_olio'),
  },
];

/** Today's latest reading of each machine, in one list per kind of machine. */
export const machineSections = GRIDS.map(
  ({ id, icon, caption }) => html`
    <details class="fold">
      <summary>${icon} ${caption}</summary>
      <div id=${id} class="park-machines"></div>
      <p class="empty">${label('cr_attesa_dati')}</p>
    </details>
  `,
);

/** Opens the lists that contain machines with alarms, or the first list if there are none. */
export const openAlarms = (...families: Family[]) => {
  const grids = GRIDS.filter(({ family }) => families.includes(family)).map(({ id }) => element(id)!);
  const alarms = grids.flatMap((grid) => grid.querySelector('.alarm') ?? []);
  const places = alarms.length ? alarms : grids.slice(0, 1);
  for (const place of places) place.closest('details')!.open = true;
  places[0]!.closest('details')!.scrollIntoView({ behavior: 'smooth' });
};

export function showMachines(machines: MachineState[]) {
  const alarms = alarmsOf(machines);
  showAlarms('park-kpi-alarms', alarms.others);
  showAlarms('park-kpi-tpm', alarms.oil);
  for (const { family, id, icon, none } of GRIDS) {
    const own = machines.filter((machine) => machine.family === family);
    const card = safely((machine: MachineState) => machineCard(machine, icon));
    render(own.length ? own.map(card) : html`<p class="empty">${none()}</p>`, element(id)!);
  }
}

function showAlarms(id: string, count: number) {
  write(id, String(count));
  element(id)!.className = count > 0 ? 'bad' : 'ok';
}

function machineCard({ latest, isBadNow, alarm, family, measured }: MachineState, icon: string) {
  const { locale, macchinario, operatore, timestamp, azione, is_edited, is_iot, esito } = latest;
  const sign = isBadNow ? '🚨' : is_edited ? '🔧' : '';
  const tone = isBadNow ? 'bad' : is_edited ? 'manual' : 'ok';
  return html`
    <article class="park-machine ${tone} ${alarm ? 'alarm' : ''}">
      <header>
        <p><small>${locale}</small><br /><strong>${macchinario}</strong></p>
        <span>${sign} ${icon}</span>
      </header>
      <p class="park-values">
        ${valuesOf(latest, family)}
        ${is_edited ? html`<span class="chip">✍️ ${text('js_man')}</span>` : nothing}
        ${is_iot ? html`<span class="chip info">📡 IOT</span>` : nothing}
      </p>
      ${isBadNow ? html`<p class="small">${esito}</p>` : family === 'pool' ? html`<p class="small">${spoken('Parametri OK', 'Values OK')}</p>` : nothing}
      ${azione ? html`<p class="notice small">🛠️ ${azione}</p>` : nothing}
      <footer class="muted small"><span>👤 ${operatore}</span> <span>🕒 ${timeText(timestamp)}</span></footer>
      ${alarm ? html`<button type="button" class="btn btn-quiet" @click=${() => openRecord(alarm, measured)}>${spoken('Dettagli', 'Details')} 🔍</button>` : nothing}
    </article>
  `;
}

function valuesOf({ valore = '', cloro, ph, umidita }: MachineState['latest'], family: Family) {
  // A measured "0" is shown, since a pool without chlorine is an alarm.
  if (family === 'pool') return html`<b>T: ${valore}°C | Cl: ${cloro || '--'} | pH: ${ph || '--'}</b>`;
  if (family === 'oil' && Number(valore) === 0 && valore) return html`<b>🆕 ${text('js_olio_nuovo')}</b>`;
  return html`
    <b>${valore}${family === 'oil' ? '%' : '°C'}</b>
    ${umidita && umidita !== '--' ? html`<span class="chip">💧 ${umidita}</span>` : nothing}
  `;
}
