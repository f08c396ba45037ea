import { html, nothing } from 'lit-html';
import { recordOrigin } from '../../register/record-origin';
import { doneAt } from '../../register/register-record';
import { paddedDateText, timeText } from '../../shell/dates';
import { spoken, text } from '../../shell/dictionary';
import type { Origin } from './categories';
import type { GroupRecord } from './group-record';
import { openLogDetails } from './open-detail';
import { fileLink } from './record-file';
import { factsOf } from './row-facts';

/** A record in the list. A click anywhere opens it, except on the link to its photo. */
export function registerRow(record: GroupRecord, origin: Origin, position: number) {
  const { isFine, outcome, kind, subject } = factsOf(record, origin);
  const { operatore, esecutore, locale } = record;
  const moment = doneAt(record);
  const tone = isFine ? 'ok' : 'bad';
  return html`
    <li class=${tone}>
      <p class="record-name">
        <strong>${kind}</strong> ${subject}
        ${record.is_iot ? html`<span class="chip info">📡 IOT AUTO</span>` : nothing}
        ${record.is_edited ? html`<span class="chip">✏️ MANUAL</span>` : nothing}
      </p>
      <p class="record-details">📍 ${locale}</p>
      ${recordOrigin(`📅 ${paddedDateText(moment)} 🕒 ${timeText(moment)}`, `${spoken('Esecutore', 'By')}: ${operatore || esecutore || text('js_sistema')}`)}
      <p class="record-outcome"><span class="chip ${tone}">${outcome}</span></p>
      ${fileLink(record.url_immagine, spoken(html`📸 Vedi Foto <span>Originale</span>`, html`📸 See <span>Original</span> Photo`), 'record-action')}
      <button type="button" class="record-open" @click=${() => openLogDetails(position)}>
        ${spoken('Dettagli', 'Details')} 🔍
      </button>
    </li>
  `;
}
