import { element, field } from '../ground/page';
import { pause } from '../ground/timeouts';
import { whileButtonWorks } from '../shell/busy-button';
import { reasonOf } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { changeServiceMode, changeSystemControl, type ServiceMode } from '../shell/system-control-record';

const typed = (id: string) => field(id).value.trim();

/** Saves the service mode and the message for all users. */
export async function saveSystemSettings() {
  const mode = typed('tech-sys-status') as ServiceMode;
  const message = typed('tech-sys-msg');
  await saveChange({
    button: 'tech-save-status',
    says: spoken('⏳ SALVATAGGIO IN CORSO...', '⏳ SAVING...'),
    done: spoken('✅ STATO SISTEMA AGGIORNATO!', '✅ SYSTEM STATUS UPDATED!'),
    failed: savingFailed(),
    write: () => changeServiceMode(mode, message),
  });
}

/** Sets the version that every page must run. */
export async function saveTechPwaVersion() {
  const appVersion = typed('tech-pwa-version');
  if (!appVersion) return;
  await saveChange({
    button: 'tech-save-pwa',
    done: spoken('✅ PWA AGGIORNATA!', '✅ PWA UPDATED!'),
    failed: text('js_errore'),
    write: () => changeSystemControl({ appVersion }),
  });
}

/** Sets the app version that every Android device must run, and its download URL. */
export async function saveTechApkUpdate() {
  const build = typed('tech-apk-version');
  const address = typed('tech-apk-link');
  if (!build || !address) {
    alert(
      spoken(
        'Inserisci sia la versione APK che il link di download.',
        'Type both the APK version and its download address.',
      ),
    );
    return;
  }
  await saveChange({
    button: 'tech-save-apk',
    done: spoken('✅ APK FORZATO!', '✅ APK PUBLISHED!'),
    failed: savingFailed(),
    write: () => changeSystemControl({ apk_version: build, apk_download_link: address }),
  });
}

const DONE_DURATION = 2000;

const savingFailed = () => spoken('Errore salvataggio: ', 'Could not be saved: ');

interface Change {
  button: string;
  /** Texts of the button while saving, and briefly afterwards. */
  says?: string;
  done: string;
  /** Start of the error message if saving fails. The reason is added to it. */
  failed: string;
  write: () => Promise<void>;
}

/** Saves a change, and shows the progress on the button. */
async function saveChange(change: Change) {
  const { says = spoken('⏳ Salvataggio...', '⏳ Saving...'), done, write } = change;
  const button = element<HTMLButtonElement>(change.button)!;
  const failed = (error: Error) => alert(`${change.failed}${reasonOf(error)}`);
  if (!(await save({ button, says, write, failed }))) return;
  button.classList.add('done');
  await whileButtonWorks(button, done, () => pause(DONE_DURATION));
  button.classList.remove('done');
}
