import { applyRolePermissions } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element, keepFresh } from '../ground/page';
import type { WorkspaceMode } from '../ground/state';
import { toggleKioskMode } from '../shell/kiosk';
import { addUnsavedCheck } from '../shell/unsaved';
import { _finalizeUserLogin } from './account';
import { openInfoModal } from './info-text';
import { acceptPrivacy, openPrivacyModal } from './privacy-gate';
import { eseguiLogout, logout } from './sign-out';
import { isSigningIn } from './signin-card';
import { selectLocale } from './store-entry';
import { loadLocalesForSelection, refreshRooms } from './store-picker';
import { connectUserControls } from './user-controls';
import { backToSuperadminMenu, enterSuperadminMode } from './workspaces';

/** Sign-in, and the choice of the workspace and the store. */
export const navigation = {
  operations: {
    logout,
    loadLocalesForSelection,
  },
  outside: {
    selectLocale,
    enterSuperadminMode,
    backToSuperadminMenu,
    applyRolePermissions,
    openPrivacyModal,
    openInfoModal,
    toggleKioskMode,
    _finalizeUserLogin,
  },
  ready() {
    addUnsavedCheck(isSigningIn, 'page');
    connectUserControls();
    keepFresh('location-select-card', refreshRooms, 30_000);
    for (const card of document.querySelectorAll<HTMLElement>('[data-workspace]'))
      card.addEventListener('click', () => enterSuperadminMode(card.dataset.workspace as WorkspaceMode));
    for (const id of ['btn-back-sa-app', 'btn-back-sa-list'])
      element(id)?.addEventListener('click', backToSuperadminMenu);
    element('btn-privacy-accept')?.addEventListener('click', acceptPrivacy);
    element('btn-privacy-leave')?.addEventListener('click', eseguiLogout);
    element('btn-my-documents')?.addEventListener('click', () => operations.openMyDocuments());
  },
} satisfies Subsystem;
