import { accessSync } from 'node:fs';
import { resolve } from 'node:path';
import { isEmail, SHORTEST_PASSWORD } from './accounts/passwords';
import { CannotStart } from './cannot-start';

/** What the environment says about this installation. Everything has a default or may be absent. */
export interface Settings {
  port: number;
  host: string;
  dataFolder: string;
  /** Files of the certificate and its key; with them the server speaks https. */
  tls?: { cert: string; key: string };
  technician: FirstAccount;
  superadmin: FirstAccount;
  masterPin?: string;
  /** With it another system comes in past the access rules. */
  serviceKey?: string;
  vapidKey?: string;
  menuDomain?: string;
  /** Where the company counts its days. */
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
    if (value && value.length < SHORTEST_PASSWORD) {
      throw new CannotStart(`${name} needs at least ${SHORTEST_PASSWORD} characters.`);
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
      // Whoever may not look into its folder does not know. The server says so when it reads the file.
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

  // It opens everything, and nobody counts who tries it.
  const serviceKey = text('SERVICE_KEY');
  if (serviceKey && !/^[!-~]{20,}$/.test(serviceKey)) {
    throw new CannotStart('SERVICE_KEY needs at least 20 letters, digits or signs, and no blank.');
  }

  // Store PINs are typed on a keypad.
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
