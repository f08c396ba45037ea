import { html, nothing } from 'lit-html';
import { clockState, companyDay, companyTime, showsThePast, storeNow } from '../ground/clock';
import { dateText } from '../shell/dates';
import { spoken } from '../shell/dictionary';

/** Warns the user if this device's clock is wrong, and says whether new records get the right time. */
export function wrongClock() {
  const now = storeNow();
  const [day, hour] = [dateText(companyDay(now)), companyTime(now)];
  if (showsThePast())
    return html`
      <p class="notice bad" role="alert">
        ${spoken(
          html`🕒 Questo dispositivo segna il ${day}, e senza rete nessuno sa l'ora giusta. <b>Correggi data e ora nelle impostazioni del dispositivo prima di registrare</b>: altrimenti i dati finiscono nei registri di quel giorno.`,
          html`🕒 This device shows ${day}, and without a network nobody knows the right time. <b>Set date and time in the settings of the device before you record anything</b>: otherwise it goes into the registers of that day.`,
        )}
      </p>
    `;
  if (clockState() !== 'wrong') return nothing;
  return html`
    <p class="notice warn" role="status">
      ${spoken(
        html`🕒 L'orologio di questo dispositivo è sbagliato: sono le ${hour} del ${day}. Le firme portano l'ora giusta. Correggi data, ora e fuso orario nelle impostazioni del dispositivo.`,
        html`🕒 The clock of this device is wrong: it is ${hour} on ${day}. Signatures bear the right time. Set date, time and time zone in the settings of the device.`,
      )}
    </p>
  `;
}
