import type { FirebaseOptions } from 'firebase/app';

/** What differs from one installation to the next. None of it is secret: every visitor can read it. */
export interface Settings {
  /** The cloud project that the pages talk to. */
  project: FirebaseOptions;
  /** True when our own server answers in place of a cloud project. */
  own?: boolean;
  /** Region of the functions of a real project. */
  region?: string;
  VAPID_KEY?: string;
  /** Public base address of the guests' menu; empty means the place of the guests' page itself. */
  Zelu_MENU_DOMAIN?: string;
  /** E-mail address of the platform technician's account. */
  technician?: string;
  /** E-mail address that records carry which the system writes by itself. */
  system?: string;
  /** Time zone in which the company counts its days, as `Europe/Rome`. */
  zone?: string;
  /** E-mail address for support, address of the user manual and of the Android package. */
  support?: string;
  manual?: string;
  app?: string;
}

const KEPT = 'zelu_settings';

/** The settings of this installation, from its own host. */
export async function readSettings(): Promise<Settings> {
  const settings = await read('/deployment.json');
  // A project's hosting may describe it by itself, where the web app is linked to it.
  return { ...settings, project: settings.project ?? (await read('/__/firebase/init.json')) };
}

async function read(address: string) {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  return answer.json();
}

let tellChange: () => void;

/** Settles when this page has started with settings that hold no more. */
export const settingsHaveChanged = new Promise<void>((changed) => {
  tellChange = changed;
});

/**
 * The settings for the staff's page. A device that has been here before starts at once with those of last time, since a
 * cold room answers slowly or not at all; when they have changed, it starts again.
 */
export async function loadSettings(): Promise<Settings> {
  const kept = localStorage.getItem(KEPT);
  const fresh = readSettings().then((settings) => {
    const text = JSON.stringify(settings);
    localStorage.setItem(KEPT, text);
    if (kept && kept !== text) tellChange();
    return settings;
  });
  if (!kept) return fresh;
  fresh.catch((error) => console.info('Settings of the last visit in use:', error.message));
  return JSON.parse(kept);
}

/** Where our own server's database answers. */
export const ownPlace = () => ({ host: location.host, ssl: location.protocol === 'https:' });
