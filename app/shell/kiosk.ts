const STORAGE_KEY = 'haccp_kiosk_mode';

/** Whether this device is a kiosk: one without a keyboard of its own. Users set this on the sign-in card. */
export const isKiosk = () => localStorage.getItem(STORAGE_KEY) === 'true';

export function toggleKioskMode(on: boolean) {
  localStorage.setItem(STORAGE_KEY, String(on));
  console.info('Modalità Kiosk:', on ? 'attiva' : 'non attiva');
}
