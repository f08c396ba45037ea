import type { User } from 'firebase/auth';
import { type DocumentSnapshot, waitForPendingWrites } from 'firebase/firestore';
import { html, nothing } from 'lit-html';
import { followCompanyName } from '../company/company-name';
import { completePage, drawInIdleTime, pauseDrawing, wholePage } from '../frame/deferred-drawing';
import { hideAllScreens } from '../frame/screens';
import { auth, isTechnicianAccount } from '../ground/cloud';
import { db } from '../ground/database';
import { untilInMemory } from '../ground/full-device';
import { follow, followAlways, release } from '../ground/listeners';
import { operations } from '../ground/operations';
import { element, field, focusOn, hide, show, write } from '../ground/page';
import { clearPendingMark, pendingSince } from '../ground/pending-writes';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import { type Role, state } from '../ground/state';
import { pause } from '../ground/timeouts';
import { reportRefusedRecords } from '../register/refused-records';
import { operatorName } from '../register/register-record';
import { checkSystemConfig } from '../shell/broadcasts';
import { showCustomAlert, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { endImpersonation, impersonated } from '../shell/impersonation';
import { requestPushNotificationPermission } from '../shell/push';
import { assignedStores, type RoleRecord, roleRecord, saveTechnicianRecord } from '../shell/role-record';
import { handleSystemStatus, systemAdminMessage, systemStatus } from '../shell/system-status';
import { storesOf } from '../stores/store-record';
import { showExitGhostButton } from '../techconsole/impersonation';
import { openTechPanel } from '../techconsole/panel';
import { endStart, forgetPicture, keepPicture, rememberSignIn } from './first-screen';
import { openPrivacyModal } from './privacy-gate';
import { forgetAccount } from './sign-out';
import { loadLocalesForSelection } from './store-picker';
import { markUnsentRecords } from './unsent-records';
import { enterSuperadminMode } from './workspaces';

let wasSignedIn = false;

/**
 * Runs at the start, and at each sign-in or sign-out. Shows the first screen of the user's role. If a user was signed
 * in on this page before, reloads the page instead.
 */
export async function accountChanged(account: User | null) {
  // The user may have signed out in another tab: the next user must see nothing of theirs.
  rememberSignIn(account?.uid);
  if (!account) endImpersonation();
  if (wasSignedIn) {
    // Empty the e-mail field: otherwise, Firefox would fill in the old address again after the reload.
    field('email').value = '';
    return location.reload();
  }
  if (!account) return drawInIdleTime();
  wasSignedIn = true;
  pauseDrawing();
  const waitingSince = pendingSince();
  if (waitingSince)
    reportRefusedRecords(waitingSince).catch((error) => console.warn('Refused records:', error));
  const email = account.email ?? '';
  const technician = isTechnicianAccount();
  const ghost = technician ? impersonated() : null;

  handleSystemStatus(systemStatus, systemAdminMessage);
  showUserChip(email, technician, ghost);
  hide('login-card');

  if (technician) completePage();
  if (ghost) await impersonate(ghost);
  else if (technician) openTechnicianView(account);
  else await admit(email);
  endStart();

  await wholePage;
  operations.initGlobalLaundryListener();
  followCompanyName();
  checkSystemConfig();
  waitForPendingWrites(db).then(() => markUnsentRecords(email, false), console.warn);
}

/** Shows the application to the technician with another user's role, but still with all stores. */
async function impersonate(target: string) {
  document.body.classList.remove('is-tech-instance');
  const endAndReload = () => {
    endImpersonation();
    location.reload();
  };
  try {
    const record = await readSoon(roleRecord(target));
    if (!record.exists()) {
      alert(text('js_err_ghost'));
      return endAndReload();
    }
    state.CURRENT_ROLE = record.data().role ?? 'utente';
  } catch (error) {
    console.error(error);
    return endAndReload();
  }
  handleSystemStatus(systemStatus, systemAdminMessage);
  _finalizeUserLogin(state.CURRENT_ROLE);
  showExitGhostButton();
}

function openTechnicianView(account: User) {
  state.CURRENT_ROLE = 'tech';
  show('app');
  saveTechnicianRecord(account).catch((error) => console.warn(error.message));
  hide('location-select-card');
  show('superadmin-menu-card');
  operations.loadAdminLocalesList();
}

async function admit(email: string) {
  // The user's role may come from this device's cache. The listener denies access if the server no longer has it.
  followAlways(roleRecord(email), (now) => {
    if (!now.exists()) denyAccess();
    // Most users choose a store next: load theirs while waiting for the server.
    else if (!state.CURRENT_USER_LOCALS) follow(STORES_SLOT, storesOf(assignedStores(now.data())), () => {});
  });
  const answer = readOwnRecord(email);
  await Promise.race([answer, pause(NOTICE_DELAY)]);
  const record = await whileBusy(
    answer,
    spoken(html`In attesa del server...`, html`Waiting for the server...`),
    text('js_caricamento'),
  );
  const data = record.data();
  if (!data) return denyAccess();
  state.CURRENT_ROLE = data.role ?? 'utente';
  state.CURRENT_USER_LOCALS = assignedStores(data);
  state.CURRENT_USER_CHAT_GLOBAL = data.chat_globale !== false;
  if (data.privacyAccepted === true) _finalizeUserLogin(state.CURRENT_ROLE);
  else {
    hide('location-select-card', 'superadmin-menu-card');
    completePage();
    openPrivacyModal(true);
  }
  release(STORES_SLOT);
}

const STORES_SLOT = 'unsubExpectedStores';

/** How long the page waits for the user's role before it may show a waiting notice, in ms. */
const NOTICE_DELAY = 1000;

/**
 * Reads the signed-in user's role, without which no screen can be shown. If the cache lacks it, this waits for the
 * server.
 */
async function readOwnRecord(email: string): Promise<DocumentSnapshot<RoleRecord>> {
  const ask = () => readSoon(roleRecord(email));
  try {
    return await Promise.race([ask(), untilInMemory.then(ask)]);
  } catch (error) {
    alert(text('js_err_db_acc') + (error as Error).message);
    return new Promise((found) => {
      const stop = followAlways(roleRecord(email), (record) => {
        stop();
        found(record);
      });
    });
  }
}

let isDenied = false;

async function denyAccess() {
  if (isDenied) return;
  isDenied = true;
  hide('app', 'maintenance-dashboard');
  const title = text('js_accesso_negato');
  const message = html`${text('js_accesso_revocato')}${pendingSince() ? refusedWritesNote() : nothing}`;
  await showCustomAlert(message, title, '🚫');
  // The user now knows about the refused writes, so do not report them again.
  clearPendingMark();
  await forgetAccount();
}

/**
 * Part of the message that denies access. A message of its own would not be seen: the page reloads after the first one.
 */
const refusedWritesNote = () =>
  spoken(
    html`<br /><br />Anche i dati inseriti qui senza rete <b>non sono stati accettati</b>: avvisa il tuo responsabile.`,
    html`<br /><br />The data entered here without a network <b>was not accepted</b> either: please tell your manager.`,
  );

/** Shows the first screen of a user's role. */
export function _finalizeUserLogin(role: Role) {
  const email = auth.currentUser?.email ?? '';
  wholePage.then(() => {
    requestPushNotificationPermission(email);
    operations.initTeamChat();
  });
  show('app');
  hide('login-card');
  forgetPicture();

  switch (role) {
    case 'superadmin':
    case 'tech':
    case 'receptionist':
      completePage();
      hide('location-select-card', 'app-tabs');
      hideAllScreens();
      show('superadmin-menu-card');
      show('sa-card-full', may('manageStores', role));
      if (may('archiveMonths', role)) setTimeout(() => operations.checkMonthlyReportsBacklog(), 1500);
      operations.loadAdminLocalesList();
      focusOn('#superadmin-menu-card h1');
      keepPicture('superadmin-menu-card');
      return;
    case 'lettore':
      // If the role has changed, the page may still show the saved picture of the stores.
      hide('location-select-card');
      return enterSuperadminMode('VIEW');
    case 'manutentore':
      completePage();
      hide('superadmin-menu-card', 'location-select-card', 'app');
      show('maintenance-dashboard');
      write('tech-email-display', email);
      operations.loadMaintenanceDashboard();
      return;
    default:
      hide('superadmin-menu-card', 'app-tabs');
      hideAllScreens();
      show('location-select-card');
      focusOn('#location-select-card h1');
      loadLocalesForSelection();
  }
}

/** Shows in the sidebar who is signed in. Only the technician can click this label, to open the console. */
function showUserChip(email: string, technician: boolean, ghost: string | null) {
  const chip = element<HTMLButtonElement>('user-chip');
  if (!chip) return;
  const leadsToConsole = technician && !ghost;
  chip.textContent = ghost ? `👻 ${operatorName(ghost)}` : leadsToConsole ? '👨💻 TECH' : operatorName(email);
  chip.classList.toggle('chip-ghost', Boolean(ghost));
  chip.classList.toggle('chip-tech', leadsToConsole);
  chip.title = leadsToConsole ? text('js_apri_tech') : '';
  chip.disabled = !leadsToConsole;
  chip.onclick = leadsToConsole ? () => openTechPanel() : null;
}
