import { html } from 'lit-html';
import { serverNow } from '../ground/clock';
import { filesIn, removeFile } from '../ground/files';
import { operations } from '../ground/operations';
import { readPhotoAddresses } from '../readings/reading-record';
import { dateText } from '../shell/dates';
import { _resetSysModal, showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { filesNamedIn, isOldPhoto, photoCutOff } from './old-photos';
import { ALL_STORES, chosenTarget, closePanel } from './target';

const FOLDER = 'foto_rilevazioni';
const TITLE = 'Storage Optimizer';

/** Deletes old photos of readings, of one store or of all. The readings themselves are kept. */
export async function executeStorageCleanup() {
  const target = chosenTarget();
  if (!target)
    return alert(
      spoken(
        "Seleziona un'unità o 'TUTTO IL PARCO' dal GLOBAL TARGET prima di procedere.",
        'Choose a store or the whole group as the target first.',
      ),
    );
  const cutOff = photoCutOff(serverNow());
  if (!(await isSure(target, cutOff))) return;
  closePanel();
  const progress = document.createElement('p');
  const cleaning = spoken(
    html`⏳ Analisi e pulizia di Firebase Storage in corso... Attendere. ${progress}`,
    html`⏳ Looking through Firebase Storage... Please wait. ${progress}`,
  );
  const tell = (done: number, all: number) => {
    progress.textContent = `${done} / ${all}`;
  };
  try {
    const { scanned, deleted } = await whileBusy(removeOld(target, cutOff, tell), cleaning, TITLE);
    _resetSysModal();
    await showCustomAlert(
      html`
        🧹 <strong>${spoken('PULIZIA ARCHIVIO COMPLETATA', 'CLEAN-UP COMPLETED')}</strong><br /><br />
        ${spoken('Foto scansionate totali', 'Photos looked at')}: <strong>${scanned}</strong><br />
        ${spoken('Immagini eliminate', 'Photos deleted')} (&gt; 13 ${spoken('mesi', 'months')}): <strong class="chip bad">${deleted}</strong>
      `,
      TITLE,
      '✅',
      text('js_ok_btn'),
    );
  } catch (error) {
    await showFailure(
      spoken('Errore durante la rimozione dei file dallo Storage: ', 'The photos could not be deleted: '),
      error,
      spoken('Errore Storage', 'Storage Error'),
      '❌',
    );
  }
  operations.openTechPanel();
}

async function removeOld(target: string, cutOff: Date, tell: (done: number, all: number) => void) {
  const names = await filesIn(FOLDER);
  const old = names.filter((name) => isOldPhoto(name, cutOff));
  // A photo's name does not tell its store. Only the store's readings do: they contain the URLs of their photos.
  const ofStore =
    target === ALL_STORES || !old.length ? null : filesNamedIn(await readPhotoAddresses(target));
  const unwanted = old.filter((name) => ofStore === null || ofStore.has(name));
  for (const [index, name] of unwanted.entries()) {
    await removeFile(`${FOLDER}/${name}`);
    tell(index + 1, unwanted.length);
  }
  return { scanned: names.length, deleted: unwanted.length };
}

const isSure = (target: string, cutOff: Date) =>
  showCustomConfirm(
    spoken(
      html`
        ⚠️ <strong>OTTIMIZZAZIONE STORAGE IMPIANTO</strong><br /><br />
        Stai per avviare la scansione dei server per eliminare le immagini di verifica più vecchie di
        <strong>13 mesi</strong> (Precedenti al: ${dateText(cutOff)}).<br /><br />
        Target selezionato: <mark>${target === ALL_STORES ? 'INTERO PARCO AZIENDALE' : target}</mark><br /><br />
        L'operazione libererà spazio disco ma distruggerà le prove fotografiche vecchie. Procedere?
      `,
      html`
        ⚠️ <strong>CLEAN-UP OF PHOTOS</strong><br /><br />
        You are about to delete the photos of readings that are older than <strong>13 months</strong>
        (from before ${dateText(cutOff)}).<br /><br />
        Target: <mark>${target === ALL_STORES ? 'THE WHOLE GROUP' : target}</mark><br /><br />
        This frees space and destroys old photographic proof. Go on?
      `,
    ),
    TITLE,
    '🧹',
  );
