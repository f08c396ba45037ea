import { html, nothing } from 'lit-html';
import { clockState, companyDay, companyTime, storeNow } from '../ground/clock';
import { dateText } from '../shell/dates';
import { spoken } from '../shell/dictionary';

/** Says that this device is wrong about the hour, if so, and what that means for what is signed here. */
export function wrongClock() {
  if (clockState() !== 'wrong') return nothing;
  const now = storeNow();
  const [day, hour] = [dateText(companyDay(now)), companyTime(now)];
  return html`
    <p class="notice warn" role="status">
      ${spoken(
        html`🕒 L'orologio di questo dispositivo è sbagliato: sono le ${hour} del ${day}. Le firme portano l'ora giusta. Correggi data, ora e fuso orario nelle impostazioni del dispositivo.`,
        html`🕒 The clock of this device is wrong: it is ${hour} on ${day}. Signatures bear the right time. Set date, time and time zone in the settings of the device.`,
      )}
    </p>
  `;
}
