import { settings } from '../ground/project';

/**
 * Registers the service worker, with which the page also opens offline. It receives push messages only if it knows the
 * cloud project's settings at its start; our own server sends none.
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
