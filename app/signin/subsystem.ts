import { applyRolePermissions } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import type { WorkspaceMode } from '../ground/state';
import { _finalizeUserLogin } from './account';
import { acceptPrivacy, openPrivacyModal } from './privacy-gate';
import { selectLocale } from './store-entry';
import { loadLocalesForSelection } from './store-picker';
import { backToSuperadminMenu, enterSuperadminMode } from './workspaces';

/** The way from the sign-in to the place where somebody works. */
export const navigation: Subsystem = {
  globals: {
    selectLocale,
    loadLocalesForSelection,
    enterSuperadminMode,
    backToSuperadminMenu,
    applyRolePermissions,
    openPrivacyModal,
    _finalizeUserLogin,
  },
  ready() {
    for (const card of document.querySelectorAll<HTMLElement>('[data-workspace]'))
      card.addEventListener('click', () => enterSuperadminMode(card.dataset.workspace as WorkspaceMode));
    for (const id of ['btn-back-sa-app', 'btn-back-sa-list'])
      element(id)?.addEventListener('click', backToSuperadminMenu);
    element('btn-privacy-accept')?.addEventListener('click', acceptPrivacy);
    const { openMyDocuments } = operations;
    element('btn-my-documents')?.classList.toggle('hidden', !openMyDocuments);
    element('btn-my-documents')?.addEventListener('click', () => openMyDocuments?.());
  },
};
