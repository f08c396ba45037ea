const SWITCH = 'haccp_kiosk_mode';

/** Whether this device is a kiosk: one without a keyboard of its own. Asked anew each time it matters. */
export const isKiosk = () => localStorage.getItem(SWITCH) === 'true';

export function toggleKioskMode(on: boolean) {
  localStorage.setItem(SWITCH, String(on));
  console.info('Modalità Kiosk:', on ? 'attiva' : 'non attiva');
}
