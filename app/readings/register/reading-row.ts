/*
 * Draws one reading as an item of the register's list. The facts about the reading come from
 * `reading-facts`, and the row adds the icon, chips, origin, texts and photo link. Optional parts
 * are left out when their field is empty.
 */
import { html, nothing } from 'lit-html';
import { fileAddress } from '../../ground/files';
import { recordOrigin } from '../../register/record-origin';
import { operatorName } from '../../register/register-record';
import { spoken, text } from '../../shell/dictionary';
import type { EquipmentType } from '../equipment-record';
import { equipmentIcon } from '../equipment-texts';
import { isAlarmOutcome } from '../judgement';
import type { StoredReading } from '../reading-record';
import { kindOf, momentOf, outcomeOf, valuesOf } from './reading-facts';

export const readingRow = (reading: StoredReading, equipment: EquipmentType | undefined) => {
  // The type is settled once, so that icon and values agree. For a machine without a known type, a
  // pH of 7 gives "spa" and thus the pool's three values.
  const kind = kindOf(reading, equipment);
  const { azione_correttiva: action, note } = reading;
  const photo = fileAddress(reading.url_immagine);
  // The alarm of an automatic sensor has no corrective action. It is recognised by its outcome.
  const tone = action || isAlarmOutcome(outcomeOf(reading)) ? 'bad' : 'ok';
  // lit-html inserts the stored names and notes as text, so markup typed by a user is not
  // interpreted.
  return html`
    <li class=${tone}>
      <p class="record-name">
        <strong>${equipmentIcon(kind)} ${reading.macchinario}</strong>
        ${reading.is_edited ? html`<span class="chip">✏️ MANUAL</span>` : nothing}
        ${reading.is_iot ? html`<span class="chip info">📡 IOT AUTO</span>` : nothing}
      </p>
      <p class="record-value">${valuesOf(reading, kind).map((value) => html`<span>${value}</span>`)}</p>
      <p class="record-outcome"><span class="chip ${tone}">${outcomeOf(reading)}</span></p>
      ${recordOrigin(momentOf(reading), operatorOf(reading))}
      ${action ? html`<p class="record-more"><b>⚠️ ${text('js_azione')}:</b> ${action}</p>` : nothing}
      ${note ? html`<p class="record-more"><b>📝 Note:</b> ${note}</p>` : nothing}
      ${
        photo
          ? html`<a class="record-action" href=${photo} target="_blank" rel="noopener">${spoken(html`📸 Vedi Foto <span>Originale</span>`, html`📸 See Photo`)}</a>`
          : nothing
      }
    </li>
  `;
};

/**
 * `||` also passes over empty strings, which `??` would keep: an empty name leads on to
 * `operatore`, then to the general word.
 */
const operatorOf = ({ email, operatore }: StoredReading) =>
  operatorName(email) || operatore || text('js_operatore');
