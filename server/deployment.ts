import { randomUUID } from 'node:crypto';
import { type Service, sendJson } from './http';
import { PROJECT } from './project';
import type { Settings } from './settings';

const project = { apiKey: 'local', projectId: PROJECT, appId: '1:1:web:1', storageBucket: 'local' };

/** The cloud project's client configuration, at the address where the hosting of a real project has it too. */
export const projectConfiguration: Service = (_request, response) => sendJson(response, project);

/** The other settings that the pages may know. Absent ones are left out; the master PIN is never among them. */
export function publicSettings(settings: Settings, technician: string): Service {
  const shown = {
    own: true,
    project,
    technician,
    VAPID_KEY: settings.vapidKey,
    Zelu_MENU_DOMAIN: settings.menuDomain,
    zone: settings.timeZone,
    system: settings.systemEmail,
    support: settings.supportEmail,
    manual: settings.manualUrl,
    app: settings.apkUrl,
  };
  return (_request, response) => sendJson(response, shown);
}

const thisStart = randomUUID();

/** Tells the pages that the server is there, and by a new id that it has been started again meanwhile. */
export const health: Service = (_request, response) => sendJson(response, { id: thisStart });
