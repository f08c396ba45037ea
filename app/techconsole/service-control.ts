import { type PartialWithFieldValue, serverTimestamp, setDoc } from 'firebase/firestore';
import { element, field } from '../ground/page';
import { pause } from '../ground/silence';
import { whileButtonWorks } from '../shell/busy-button';
import { type ServiceMode, type SystemControl, systemControl } from '../shell/system-control';

const typed = (id: string) => field(id).value.trim();

/** Sets how the service runs and what its users are told. */
export async function saveSystemSettings() {
  await save('tech-save-status', '⏳ SALVATAGGIO IN CORSO...', '✅ STATO SISTEMA AGGIORNATO!', {
    status: typed('tech-sys-status') as ServiceMode,
    adminMessage: typed('tech-sys-msg'),
    updatedAt: serverTimestamp(),
  });
}

/** Sets the version that every page must run. */
export async function saveTechPwaVersion() {
  const appVersion = typed('tech-pwa-version');
  if (appVersion) await save('tech-save-pwa', '⏳ Salvataggio...', '✅ PWA AGGIORNATA!', { appVersion });
}

/** Sets the package that every Android device must run, and where it is found. */
export async function saveTechApkUpdate() {
  const build = typed('tech-apk-version');
  const address = typed('tech-apk-link');
  if (!build || !address) {
    alert('Inserisci sia la versione APK che il link di download.');
    return;
  }
  await save('tech-save-apk', '⏳ Salvataggio...', '✅ APK FORZATO!', {
    apk_version: build,
    apk_download_link: address,
  });
}

const DONE_SHOWN = 2000;

/** Merges fields into the control document; the button that was pressed says how far it is. */
async function save(
  buttonId: string,
  working: string,
  done: string,
  fields: PartialWithFieldValue<SystemControl>,
) {
  const button = element<HTMLButtonElement>(buttonId)!;
  await whileButtonWorks(button, working, async () => {
    try {
      await setDoc(systemControl(), fields, { merge: true });
      button.replaceChildren(done);
      button.classList.add('done');
      await pause(DONE_SHOWN);
      button.classList.remove('done');
    } catch (error) {
      alert(`Errore salvataggio: ${(error as Error).message}`);
    }
  });
}
