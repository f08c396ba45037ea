import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { field } from '../ground/page';
import { _resetSysModal, showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { applyKit } from './starter-kit-record';
import { ALL_STORES, chosenTarget } from './target';

/** Gives the chosen store its first equipment and checks. */
export async function runInjectionKit() {
  _resetSysModal();
  const store = chosenTarget();
  const kit = field('inject-template').value;
  if (!store || store === ALL_STORES || !kit) {
    operations.openTechPanel();
    return showCustomAlert(
      html`Seleziona un singolo Locale dal GLOBAL TARGET in alto, e scegli il Template.`,
    );
  }
  const name = kit.toUpperCase();
  const question = html`
    ⚠️ INIEZIONE CONFIGURAZIONE<br /><br />
    Stai per sovrascrivere il locale "${store}" con il template "${name}".<br /><br />
    Verranno creati macchinari e checklist di base.
  `;
  if (!(await showCustomConfirm(question, 'Conferma Injection'))) return operations.openTechPanel();
  try {
    await whileBusy(applyKit(store, kit), html`Salvataggio...`, 'Conferma Injection');
    await showCustomAlert(html`✅ Configurazione ${name} iniettata in ${store}!`, 'Successo', '💉');
    operations.openTechPanel();
  } catch (error) {
    await showFailure('Errore Injection: ', error, undefined);
  }
}
