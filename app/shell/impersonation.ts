import { isTechnicianAccount } from '../ground/cloud';
import { text } from './dictionary';

const STORAGE_KEY = 'haccp_ghost_email';

/**
 * The impersonated account. Read only once, when the page starts: another tab may change it while the technician works
 * here.
 */
const target = localStorage.getItem(STORAGE_KEY);

/** E-mail address of the impersonated account. Ignore it unless the technician is signed in. */
export const impersonated = () => target;

export const impersonate = (email: string) => localStorage.setItem(STORAGE_KEY, email);

export const endImpersonation = () => localStorage.removeItem(STORAGE_KEY);

/** Whether the technician is signed in, and not working as another user. */
export const isTechnicianAtWork = () => isTechnicianAccount() && !impersonated();

/** Whether the technician works as another user. */
export const isImpersonating = () => isTechnicianAccount() && Boolean(impersonated());

/** Ends the impersonation after a confirmation. */
export function leaveImpersonation() {
  if (!confirm(text('js_torna_modalita_tech'))) return;
  endImpersonation();
  location.reload();
}

export const wayBackLabel = () => `👻 ${text('js_esci_ghost')}`;
