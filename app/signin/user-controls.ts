import { settings } from '../ground/cloud';
import { element, show } from '../ground/page';
import { isInAndroidShell } from '../shell/android';
import { isOnHomeScreen } from '../shell/save-file';
import { drawInfoText, openInfoModal } from './info-text';
import { openPrivacyModal } from './privacy-gate';
import { eseguiLogout } from './sign-out';

/**
 * Connects the links around the user's name in the sidebar: sign-out, privacy text, product information and the Android
 * application.
 */
export function connectUserControls() {
  drawInfoText();
  element('logout-btn')?.addEventListener('click', eseguiLogout);
  element('footer-link-privacy')?.addEventListener('click', () => openPrivacyModal());
  element('footer-link-info')?.addEventListener('click', openInfoModal);

  const app = element<HTMLAnchorElement>('btn-download-app');
  if (!app || !settings.app) return;
  app.href = settings.app;
  show('btn-download-app', !isInstalled());
}

const isInstalled = () =>
  isInAndroidShell() || matchMedia('(display-mode: standalone)').matches || isOnHomeScreen();
