import { companyHour, storeNow } from '../ground/clock';
import { asStartTime } from '../ground/stored';
import { dateText } from '../shell/dates';
import { spoken, text } from '../shell/dictionary';
import { type Cylinder, daysHeld } from './stock';

export const knownDate = (moment: number | null | undefined) =>
  asStartTime(moment) ? dateText(moment!) : 'N/D';

export const today = () => spoken('Oggi', 'Today');

/** For how long a cylinder has been in stock. */
export function heldText(cylinder: Cylinder, now = +storeNow()) {
  const days = daysHeld(cylinder, now);
  return days === null ? 'N/D' : days === 0 ? today() : daysText(days);
}

export const daysText = (days: number) => spoken(`${days} gg`, days === 1 ? '1 day' : `${days} days`);

/** Short captions for the lot number and the serial number of a gas cylinder, in the user's language. */
export const lot = () => spoken('Lot', 'Batch');
export const serial = () => spoken('Mat', 'S/N');

/** A cylinder's data as text, such as "Lot: A1 - Scad: 31/12/2026 - Mat: 77". */
export const cylinderText = ({ lotto, scadenza, matricola }: Cylinder) =>
  [
    `${lot()}: ${lotto || 'N/D'}`,
    scadenza && `${text('js_gas_scad')} ${dateText(scadenza)}`,
    matricola && `${serial()}: ${matricola}`,
  ]
    .filter(Boolean)
    .join(' - ');

/** Noon of a day, in epoch ms, so that nearly all time zones show the same date. */
export const noonOf = (day: string) => +companyHour(day, 12);
