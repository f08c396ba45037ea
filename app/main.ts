import { connectCloud, settings } from './ground/cloud';
import { watchServer } from './ground/connection';
import { loadSettings } from './ground/settings';
import { watchConnection } from './shell/connection-badge';
import { keepFocusOnTop } from './shell/layers';
import { initSystemControl } from './shell/system-status';
import { registerWorker } from './shell/worker-registration';
import { startSignInCard } from './signin/signin-card';

connectCloud(await loadSettings());
if (settings.own) watchServer();
watchConnection();
keepFocusOnTop();

await startSignInCard();
initSystemControl();
const { startApplication } = await import('./application');
startApplication();
registerWorker();
