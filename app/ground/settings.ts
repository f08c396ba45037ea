import type { FirebaseOptions } from 'firebase/app';

/** The settings that differ between installations. Every visitor can read them, so they must not contain secrets. */
export interface Settings {
  /** Settings with which the package starts, such as the project's ID. Our own server has some, too. */
  project: FirebaseOptions;
  /** Whether our own server answers instead of a cloud project. */
  own?: boolean;
  /** Region of the cloud functions, if there is a cloud project. */
  region?: string;
  VAPID_KEY?: string;
  /** Public base address of the guests' menu. If it is empty, the menu's address on the page's own host is used. */
  Zelu_MENU_DOMAIN?: string;
  /** E-mail address of the platform technician's account. */
  technician?: string;
  /** E-mail address in the records that the system creates itself. */
  system?: string;
  /** The company's time zone, such as `Europe/Rome`. */
  zone?: string;
  /** E-mail address for support, and the web addresses of the manual and the Android package. */
  support?: string;
  manual?: string;
  app?: string;
}

const SETTINGS_KEY = 'zelu_settings';

/** Reads the application's settings from the host that serves the page. */
export async function readSettings(): Promise<Settings> {
  const settings = await read('/deployment.json');
  // If `deployment.json` names no cloud project, Firebase Hosting supplies the configuration of the linked web app.
  return { ...settings, project: settings.project ?? (await read('/__/firebase/init.json')) };
}

async function read(address: string) {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  return answer.json();
}

let resolveChanged: () => void;

/** Resolves if this page has started with outdated settings. */
export const settingsHaveChanged = new Promise<void>((changed) => {
  resolveChanged = changed;
});

/**
 * Returns the settings stored on this device, if there are any: the page must also start in a cold room, which has
 * hardly any network. If the server's settings are different, the page reloads later.
 */
export async function loadSettings(): Promise<Settings> {
  const kept = localStorage.getItem(SETTINGS_KEY);
  const fresh = readSettings().then((settings) => {
    const text = JSON.stringify(settings);
    localStorage.setItem(SETTINGS_KEY, text);
    if (kept && kept !== text) resolveChanged();
    return settings;
  });
  if (!kept) return fresh;
  fresh.catch((error) => console.info('Settings of the last visit in use:', error.message));
  return JSON.parse(kept);
}

/** The address of our own server's database. */
export const ownPlace = () => ({ host: location.host, ssl: location.protocol === 'https:' });
