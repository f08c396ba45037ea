import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { field } from '../ground/page';
import { showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { cloneStore } from './clone-record';
import { ALL_STORES, chosenTarget, closePanel } from './target';

const TITLE = 'Smart Cloner';

/** Creates a store that is set up like the chosen one. */
export async function executeStoreCloning() {
  const source = chosenTarget();
  const name = field('cloner-dest-name').value.trim().toUpperCase();
  const problem = problemWith(source, name);
  if (problem) return alert(problem);
  if (!(await isSure(source, name))) return;
  closePanel();
  try {
    const copying = html`⏳ Copia della matrice strutturale del locale in corso... Attendere.`;
    await whileBusy(cloneStore(source, name), copying, TITLE);
    await showCustomAlert(
      html`
        <strong>CLONAZIONE COMPLETATA CON SUCCESSO</strong><br /><br />
        L'unità <strong>${name}</strong> è ora attiva ed ha ereditato l'intero set di regole e la disposizione del menu di
        <strong>${source}</strong>.
      `,
      TITLE,
      '✅',
      text('js_ok_btn'),
    );
  } catch (error) {
    await showFailure('Impossibile completare la clonazione: ', error, 'Errore Smart Cloner', '❌');
  }
  operations.openTechPanel();
}

function problemWith(source: string, name: string) {
  if (!source || source === ALL_STORES)
    return 'Seleziona uno Store SORGENTE valido nel menu GLOBAL TARGET in alto.';
  if (!name) return 'Inserisci il nome o la targa del NUOVO store di destinazione.';
  if (source.toUpperCase() === name)
    return 'Il locale di destinazione non può coincidere con quello di origine!';
  return null;
}

const isSure = (source: string, name: string) =>
  showCustomConfirm(
    html`
      ⚠️ <strong>DUPLICAZIONE STRUTTURA FRANCHISING</strong><br /><br />
      Stai per clonare integralmente le configurazioni di: <strong>${source}</strong><br />
      Creando una nuova unità operativa denominata: <strong>${name}</strong><br /><br />
      Verranno clonati: <em>Macchinari, Limiti di Temperatura, Orari dei turni, Checklist operative, Tabelle prodotti e Albo degli Allergeni associati</em>.<br /><br />
      I dati storici e le misurazioni non verranno copiati. Procedere?
    `,
    TITLE,
    '👯‍♂️',
  );
