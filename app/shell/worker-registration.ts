import { settings } from '../ground/project';

/**
 * Registers the service worker, so that the page also opens offline. For push messages, it needs the settings of the
 * cloud project.
 */
export async function registerWorker() {
  if (!('serviceWorker' in navigator)) return;
  const project = settings.own ? '' : `?${new URLSearchParams({ ...settings.project })}`;
  try {
    const registration = await navigator.serviceWorker.register(`/sw.js${project}`);
    console.info('Service Worker registrato:', registration.scope);
  } catch (error) {
    console.error('Service Worker fallito:', error);
  }
}
