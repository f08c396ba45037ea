import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { field } from '../ground/page';
import { showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { keepsCalendarDay } from '../workflow/working-day';
import { cloneStore } from './clone-record';
import { ALL_STORES, chosenTarget, closePanel } from './target';

const TITLE = 'Smart Cloner';

/** Creates a store with the main settings of the chosen one. */
export async function executeStoreCloning() {
  const source = chosenTarget();
  const name = field('cloner-dest-name').value.trim().toUpperCase();
  const problem = problemWith(source, name);
  if (problem) return alert(problem);
  if (!(await isSure(source, name))) return;
  closePanel();
  try {
    const copying = spoken(
      html`⏳ Copia della matrice strutturale del locale in corso... Attendere.`,
      html`⏳ The store's configuration is being copied... Please wait.`,
    );
    const type = await whileBusy(cloneStore(source, name), copying, TITLE);
    const untilOpen = keepsCalendarDay(type) ? '' : openingNotice();
    await showCustomAlert(
      spoken(
        html`
          <strong>CLONAZIONE COMPLETATA CON SUCCESSO</strong><br /><br />
          L'unità <strong>${name}</strong> è ora attiva ed ha ereditato l'intero set di regole di <strong>${source}</strong>.${untilOpen}
        `,
        html`
          <strong>THE STORE HAS BEEN CLONED</strong><br /><br />
          <strong>${name}</strong> is now active and has taken over the whole set of rules of <strong>${source}</strong>.${untilOpen}
        `,
      ),
      TITLE,
      '✅',
      text('js_ok_btn'),
    );
  } catch (error) {
    await showFailure(
      spoken('Impossibile completare la clonazione: ', 'The store could not be cloned: '),
      error,
      spoken('Errore Smart Cloner', 'Smart Cloner Error'),
      '❌',
    );
  }
  operations.openTechPanel();
}

function problemWith(source: string, name: string) {
  if (!source || source === ALL_STORES)
    return spoken(
      'Seleziona uno Store SORGENTE valido nel menu GLOBAL TARGET in alto.',
      'Choose the store to copy as the target at the top.',
    );
  if (!name)
    return spoken(
      'Inserisci il nome o la targa del NUOVO store di destinazione.',
      'Type the name or the number plate of the NEW store.',
    );
  if (source.toUpperCase() === name)
    return spoken(
      'Il locale di destinazione non può coincidere con quello di origine!',
      'The new store cannot be the one that is copied!',
    );
  return null;
}

const isSure = (source: string, name: string) =>
  showCustomConfirm(
    spoken(
      html`
        ⚠️ <strong>DUPLICAZIONE STRUTTURA FRANCHISING</strong><br /><br />
        Stai per clonare integralmente le configurazioni di: <strong>${source}</strong><br />
        Creando una nuova unità operativa denominata: <strong>${name}</strong><br /><br />
        Verranno clonati: <em>Macchinari, Limiti di Temperatura, Orari dei turni, Checklist operative, Tabelle prodotti e Albo degli Allergeni associati</em>.<br /><br />
        I dati storici e le misurazioni non verranno copiati. Procedere?
      `,
      html`
        ⚠️ <strong>COPY OF A STORE'S CONFIGURATION</strong><br /><br />
        You are about to copy the whole configuration of: <strong>${source}</strong><br />
        into a new store named: <strong>${name}</strong><br /><br />
        It gets the same <em>equipment, temperature limits, shift hours, checklists, product tables and allergen sheets</em>.<br /><br />
        Past records and readings are not copied. Go on?
      `,
    ),
    TITLE,
    '👯‍♂️',
  );

/** Warns that the new store is active at once. Until it opens for business, its checks would count as missed. */
const openingNotice = () =>
  spoken(
    html`<br /><br /><strong>Finché non apre va spenta</strong> in «${text('opt_orari_turni_testo')}», o i suoi controlli risultano persi.`,
    html`<br /><br /><strong>Until it opens, switch it off</strong> under «${text('opt_orari_turni_testo')}», or its checks count as missed.`,
  );
