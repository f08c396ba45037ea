import { html, nothing } from 'lit-html';
import { element } from '../../ground/page';
import { openStore } from '../../ground/state';
import type { EquipmentType } from '../../readings/equipment-record';
import { doneAt, operatorName } from '../../register/register-record';
import { dateText, timeText } from '../../shell/dates';
import { showCustomAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { detailOf } from './detail';
import type { GroupRecord } from './group-record';
import { listedRecord, machineOf } from './listed-records';

/** Opens the details of the record at this position in the list. */
export function openLogDetails(position: number) {
  const record = listedRecord(position);
  if (record) openRecord(record, machineOf(record));
}

export function openRecord(record: GroupRecord, machine?: EquipmentType) {
  const { operatore, esecutore, email } = record;
  const moment = doneAt(record);
  const store = record.locale || openStore() || spoken('Locale Ignoto', 'Unknown Store');
  const operator = operatore || esecutore || operatorName(email) || text('js_sistema');
  const { title, icon, body } = detailOf(record, machine);
  const content = html`
    <div class="record-detail stack">
      <header>
        <p>🏢 <b>${store}</b></p>
        <p>👤 ${text('js_operatore')}: ${operator}</p>
        <p>🕒 ${dateText(moment)} ${text('js_alle')} ${timeText(moment)}</p>
      </header>
      ${body ?? nothing}
    </div>
  `;
  // Without its own button label, the message could become a toast, which closes by itself.
  showCustomAlert(content, title, icon, text('js_chiudi'));
  // On a low screen, the button that signs the reason for a missed phase would be out of sight. Do this only now: a
  // button that moves later could get under the pointer, and the next click would sign.
  element('btn-giustifica-sa')?.scrollIntoView({ block: 'nearest' });
}
