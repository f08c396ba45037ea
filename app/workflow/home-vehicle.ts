import { html } from 'lit-html';
import { text } from '../shell/dictionary';
import { begin, type Home, homeCard, nextStep } from './home';
import type { Schedule } from './schedule-record';

/** The home screen of a vehicle: one trip with any number of stops, at any hour. */
export function homeOfVehicle(schedule: Schedule, completed: string[], isOut: boolean): Home {
  if (schedule.INIZIO_CORSA?.active === false)
    return {
      card: homeCard({
        title: `⛔ ${text('js_mezzo_fermo')}`,
        tone: 'quiet',
        content: html`<p>${text('js_veicolo_no_abilitato')}</p>`,
      }),
    };
  const isOnTheWay = isOut || completed.includes('INIZIO_CORSA');
  const once = (phase: string, toDo: string, done: string, isNext: boolean) =>
    completed.includes(phase)
      ? html`<button type="button" class="btn" disabled>✅ ${done}</button>`
      : nextStep(toDo, begin(phase), isNext ? '' : 'btn-quiet');
  return {
    card: homeCard({
      title: `🚚 ${text('js_pan_viaggio')}`,
      tone: 'info',
      content: html`
        <p>${text('js_scegli_op')}</p>
        ${once('INIZIO_CORSA', `🏁 ${text('js_avvia_ini_corsa')}`, text('js_ini_corsa_ok'), !isOnTheWay)}
        ${nextStep(`⏸️ ${text('js_registra_sosta')}`, begin('SOSTA'), 'btn-quiet')}
        ${nextStep(`📍 ${text('js_nuova_dest')}`, begin('DESTINAZIONE'), 'btn-quiet')}
        ${once('FINE_CORSA', `🛑 ${text('js_esegui_fine')}`, text('js_fine_corsa_ok'), isOnTheWay)}
      `,
    }),
    list: [
      html`
        <div class="day-line">
          <span class="line-text">
            <strong>💡 ${text('js_info_autista')}</strong>
            <small>${text('js_info_autista_msg')}</small>
          </span>
        </div>
      `,
    ],
  };
}
