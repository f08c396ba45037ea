import './ground/older-browsers';
import './ground/full-device';
import './ground/webkit';
import { discardRestoredPage, keepFormsFromSubmitting } from './ground/page';
import { openProject } from './ground/project';
import { loadSettings } from './ground/settings';
import { ignoreStrayTaps } from './shell/stray-taps';
import { closeWithEscape, keepFocusOnTop } from './shell/top-layer';
import { registerWorker } from './shell/worker-registration';
import { offerReload, startSignInCard } from './signin/signin-card';

try {
  // The sign-in card comes first: everything else loads while the user types the password.
  openProject(await loadSettings());
  keepFormsFromSubmitting();
  discardRestoredPage();
  keepFocusOnTop();
  closeWithEscape();
  ignoreStrayTaps();
  const [, { startApplication }] = await Promise.all([startSignInCard(), import('./application')]);
  startApplication();
  registerWorker();
} catch (error) {
  offerReload();
  throw error;
}
