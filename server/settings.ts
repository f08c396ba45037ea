import { accessSync } from 'node:fs';
import { resolve } from 'node:path';
import { isEmail, MIN_PASSWORD_LENGTH } from './accounts/passwords';
import { CannotStart } from './cannot-start';

/** Settings from the environment variables. All are optional or have a default. */
export interface Settings {
  port: number;
  host: string;
  dataFolder: string;
  /** Certificate and key files. With them the server uses https. */
  tls?: { cert: string; key: string };
  technician: FirstAccount;
  superadmin: FirstAccount;
  masterPin?: string;
  /** A secret key. Another system that sends it bypasses the access rules. */
  serviceKey?: string;
  vapidKey?: string;
  menuDomain?: string;
  /** The company's time zone. */
  timeZone?: string;
  systemEmail: string;
  supportEmail?: string;
  manualUrl?: string;
  apkUrl?: string;
}

export interface FirstAccount {
  email?: string;
  password?: string;
}

export function readSettings(environment: Record<string, string | undefined>): Settings {
  const text = (name: string) => environment[name]?.trim() || undefined;

  const email = (name: string) => {
    const value = text(name)?.toLowerCase();
    if (value && !isEmail(value)) throw new CannotStart(`${name} is not an e-mail address: ${value}`);
    return value;
  };
  const password = (name: string) => {
    const value = text(name);
    if (value && value.length < MIN_PASSWORD_LENGTH) {
      throw new CannotStart(`${name} needs at least ${MIN_PASSWORD_LENGTH} characters.`);
    }
    return value;
  };
  const link = (name: string) => {
    const value = text(name);
    if (value && !/^https?:$/.test(URL.canParse(value) ? new URL(value).protocol : '')) {
      throw new CannotStart(`${name} is not an http or https address: ${value}`);
    }
    return value;
  };
  const zone = (name: string) => {
    const value = text(name);
    try {
      new Intl.DateTimeFormat('en', { timeZone: value });
    } catch {
      throw new CannotStart(`${name} is not a time zone, as Europe/Rome is: ${value}`);
    }
    return value;
  };
  const file = (name: string) => {
    const value = text(name);
    try {
      if (value) accessSync(value);
    } catch (error) {
      // Without access to the folder, the server cannot know whether the file exists. It reports the error when it
      // reads the file.
      if ((error as NodeJS.ErrnoException).code !== 'EACCES')
        throw new CannotStart(`${name} names a file that does not exist: ${value}`);
    }
    return value;
  };

  const port = Number(text('PORT') ?? 8080);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new CannotStart(`PORT is not a port number: ${text('PORT')}`);
  }
  const cert = file('TLS_CERT');
  const key = file('TLS_KEY');
  if (!cert !== !key) throw new CannotStart('TLS_CERT and TLS_KEY are only useful together: one is missing.');

  // The service key has to be long: it gives access to all documents and files, and the number of guesses is unlimited.
  const serviceKey = text('SERVICE_KEY');
  if (serviceKey && !/^[!-~]{20,}$/.test(serviceKey)) {
    throw new CannotStart('SERVICE_KEY needs at least 20 letters, digits or signs, and no blank.');
  }

  // On touch screens, the PIN is typed on a keypad without letters.
  const masterPin = text('MASTER_PIN');
  if (masterPin && !/^\d+$/.test(masterPin)) throw new CannotStart('MASTER_PIN can have digits only.');

  return {
    port,
    host: text('HOST') ?? '127.0.0.1',
    dataFolder: resolve(text('DATA_DIR') ?? 'data'),
    tls: cert && key ? { cert, key } : undefined,
    technician: { email: email('TECH_EMAIL'), password: password('TECH_PASSWORD') },
    superadmin: { email: email('ADMIN_EMAIL'), password: password('ADMIN_PASSWORD') },
    masterPin,
    serviceKey,
    vapidKey: text('VAPID_KEY'),
    menuDomain: link('Zelu_MENU_DOMAIN'),
    timeZone: zone('TIME_ZONE'),
    systemEmail: email('SYSTEM_EMAIL') ?? 'system@zelu.local',
    supportEmail: email('SUPPORT_EMAIL'),
    manualUrl: link('MANUAL_URL'),
    apkUrl: link('APK_URL'),
  };
}
