import { isTechnicianAccount } from '../ground/cloud';
import { text } from './dictionary';

const KEPT = 'haccp_ghost_email';

/** Settled when the page starts: what another tab begins or ends later changes nothing in the middle of the work here. */
const target = localStorage.getItem(KEPT);

/** The account as which the technician works in this page; it means nothing while anybody else is signed in. */
export const impersonated = () => target;

export const impersonate = (email: string) => localStorage.setItem(KEPT, email);

export const endImpersonation = () => localStorage.removeItem(KEPT);

/** Whether the technician is here as the technician, with the console, and not as somebody else. */
export const isTechnicianAtWork = () => isTechnicianAccount() && !impersonated();

/** Whether the technician is here as somebody else. */
export const isTechnicianAway = () => isTechnicianAccount() && Boolean(impersonated());

/** Takes the technician back to their own page, once they agree. */
export function leaveImpersonation() {
  if (!confirm(text('js_torna_modalita_tech'))) return;
  endImpersonation();
  location.reload();
}

export const wayBackLabel = () => `👻 ${text('js_esci_ghost')}`;
