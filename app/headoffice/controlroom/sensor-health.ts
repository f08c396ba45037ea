import type { Sensor } from './sensor-record';

const TWO_HOURS = 2 * 3_600_000;

/**
 * A sensor is offline once its last contact is more than two hours ago. `abs`: a wrong clock may have dated the contact
 * in the future.
 */
export const isOnline = ({ ultimo_contatto_ts = 0 }: Sensor, now: number) =>
  Math.abs(now - ultimo_contatto_ts) <= TWO_HOURS;

/** Voltage of an empty battery, and of a new one. */
const [EMPTY, FULL] = [2.4, 3];

/** Battery charge in percent, with its icon and colour. */
export function chargeOf({ voltaggio_v = 0 }: Sensor) {
  const share = Math.round(((voltaggio_v - EMPTY) / (FULL - EMPTY)) * 100);
  const charge = Math.min(100, Math.max(0, share));
  if (charge >= 40) return { charge, icon: '🔋', tone: 'ok' };
  return charge >= 15 ? { charge, icon: '🪫', tone: 'warn' } : { charge, icon: '⚠️', tone: 'bad' };
}

export const signalOf = (strength: number) => (strength < -80 ? 'weak' : strength < -65 ? 'fair' : 'strong');
