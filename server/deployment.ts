import { randomUUID } from 'node:crypto';
import { type Service, sendJson } from './http';
import { PROJECT } from './project';
import type { Settings } from './settings';

const project = { apiKey: 'local', projectId: PROJECT, appId: '1:1:web:1', storageBucket: 'local' };

/** Serves the configuration of the client package, at the same URL as the hosting of a real cloud project. */
export const projectConfiguration: Service = (_request, response) => sendJson(response, project);

/** Serves the settings that the pages may know. Unset ones are left out; the master PIN is never included. */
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

/** Tells the pages that the server is running. The ID changes with each start. */
export const health: Service = (_request, response) => sendJson(response, { id: thisStart });
