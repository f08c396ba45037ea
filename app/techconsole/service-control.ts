import { element, field } from '../ground/page';
import { pause } from '../ground/silence';
import { whileButtonWorks } from '../shell/busy-button';
import { reasonOf } from '../shell/dialogs';
import { save } from '../shell/saving';
import { changeServiceMode, changeSystemControl, type ServiceMode } from '../shell/system-control-record';

const typed = (id: string) => field(id).value.trim();

/** Sets how the service runs and what its users are told. */
export async function saveSystemSettings() {
  const mode = typed('tech-sys-status') as ServiceMode;
  const message = typed('tech-sys-msg');
  await set('tech-save-status', '⏳ SALVATAGGIO IN CORSO...', '✅ STATO SISTEMA AGGIORNATO!', () =>
    changeServiceMode(mode, message),
  );
}

/** Sets the version that every page must run. */
export async function saveTechPwaVersion() {
  const appVersion = typed('tech-pwa-version');
  if (!appVersion) return;
  await set('tech-save-pwa', '⏳ Salvataggio...', '✅ PWA AGGIORNATA!', () =>
    changeSystemControl({ appVersion }),
  );
}

/** Sets the package that every Android device must run, and where it is found. */
export async function saveTechApkUpdate() {
  const build = typed('tech-apk-version');
  const address = typed('tech-apk-link');
  if (!build || !address) {
    alert('Inserisci sia la versione APK che il link di download.');
    return;
  }
  await set('tech-save-apk', '⏳ Salvataggio...', '✅ APK FORZATO!', () =>
    changeSystemControl({ apk_version: build, apk_download_link: address }),
  );
}

const DONE_SHOWN = 2000;

/** Changes what every page follows; the button that was pressed says how far it is. */
async function set(id: string, working: string, done: string, write: () => Promise<void>) {
  const button = element<HTMLButtonElement>(id)!;
  const failed = (error: Error) => alert(`Errore salvataggio: ${reasonOf(error)}`);
  if (!(await save({ button, says: working, write, failed }))) return;
  button.classList.add('done');
  await whileButtonWorks(button, done, () => pause(DONE_SHOWN));
  button.classList.remove('done');
}
