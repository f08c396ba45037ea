import { html } from 'lit-html';
import { isDisplayed } from '../../ground/page';
import { showCustomConfirm } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { closeSheet } from '../../shell/sheets';
import { isToBeSent } from './draft';
import { entry, hasUnsentLines, leaveWithoutQuestion } from './entry';

export const DIALOG = 'modal-presa-comanda';

export function stopClock() {
  clearInterval(entry.TIMER_MODALE_INTERVAL);
  entry.TIMER_MODALE_INTERVAL = undefined;
}

let left = () => {};

/** Says what follows whenever the dialog has closed. */
export const whenLeft = (run: () => void) => {
  left = run;
};

/** Closes the dialog, forced without a question. What has not been sent is gone then. */
export async function chiudiModaleComanda(forced = false) {
  if (!isDisplayed(DIALOG)) return stopClock();
  if (!forced && isToBeSent() && !(await mayDropChanges())) return;
  stopClock();
  closeSheet(DIALOG);
  entry.CARRELLO_COMANDA = [];
  entry.ID_COMANDA_ATTUALE = null;
  leaveWithoutQuestion();
  left();
}

const mayDropChanges = () =>
  showCustomConfirm(
    hasUnsentLines()
      ? spoken(
          html`Hai inserito dei piatti ma non li hai inviati in cucina. Uscire annullando queste modifiche?`,
          html`You have entered dishes but not sent them to the kitchen. Leave and drop these changes?`,
        )
      : spoken(
          html`Hai cambiato i coperti o i posti ma non li hai inviati. Uscire annullando queste modifiche?`,
          html`You have changed covers or seats but not sent them. Leave and drop these changes?`,
        ),
    spoken('Modifiche Non Salvate', 'Unsaved changes'),
    '🤔',
    spoken('Sì, esci', 'Yes, leave'),
    spoken('Resta', 'Stay'),
  );
