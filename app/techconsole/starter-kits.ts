import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { field } from '../ground/page';
import { _resetSysModal, showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { applyKit } from './starter-kit-record';
import { ALL_STORES, chosenTarget } from './target';

/** Adds a starter kit, with basic equipment and checks, to the chosen store. */
export async function runInjectionKit() {
  _resetSysModal();
  const store = chosenTarget();
  const kit = field('inject-template').value;
  if (!store || store === ALL_STORES || !kit) {
    operations.openTechPanel();
    return showCustomAlert(
      spoken(
        html`Seleziona un singolo Locale dal GLOBAL TARGET in alto, e scegli il Template.`,
        html`Choose a single store as the target at the top, and then a template.`,
      ),
    );
  }
  const name = kit.toUpperCase();
  const question = spoken(
    html`
      ⚠️ INIEZIONE CONFIGURAZIONE<br /><br />
      Stai per sovrascrivere il locale "${store}" con il template "${name}".<br /><br />
      Verranno creati macchinari e checklist di base.
    `,
    html`
      ⚠️ STARTER KIT<br /><br />
      You are about to overwrite the store "${store}" with the template "${name}".<br /><br />
      It gets basic equipment and checklists.
    `,
  );
  const title = spoken('Conferma Injection', 'Apply the Kit');
  if (!(await showCustomConfirm(question, title))) return operations.openTechPanel();
  try {
    await whileBusy(applyKit(store, kit), spoken(html`Salvataggio...`, html`Saving...`), title);
    const done = spoken(
      html`✅ Configurazione ${name} iniettata in ${store}!`,
      html`✅ The store ${store} has the configuration ${name}!`,
    );
    await showCustomAlert(html`${done}<br /><br />${missingCheckNotice()}`, text('js_successo'), '💉');
    operations.openTechPanel();
  } catch (error) {
    await showFailure(
      spoken('Errore Injection: ', 'The kit could not be applied: '),
      error,
      text('js_avviso_default'),
    );
  }
}

/** The kit's checklists do not ask for the temperatures of its fridges: a manager has to add such a check. */
const missingCheckNotice = () => html`
  ⚠️ ${spoken(
    'Le sue checklist non chiedono ancora di misurare i frigoriferi: aggiungi un controllo 🌡️ nelle opzioni del locale, in',
    'Its checklists do not ask the staff to read the fridges yet: add a 🌡️ check in the options of the store, under',
  )}
  «${text('opt_check_op_testo')}».
`;
