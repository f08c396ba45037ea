import { html } from 'lit-html';
import { isDisplayed } from '../../ground/page';
import { showCustomConfirm } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { closeSheet } from '../../shell/sheets';
import { hasUnsentChanges } from './draft';
import { allowClosing, entry, hasUnsentLines } from './entry';

export const DIALOG = 'modal-presa-comanda';

export function stopClock() {
  clearInterval(entry.TIMER_MODALE_INTERVAL);
  entry.TIMER_MODALE_INTERVAL = undefined;
}

let afterClosing = () => {};

/** Sets a function that runs after the order dialog has closed. */
export const whenClosed = (run: () => void) => {
  afterClosing = run;
};

/** Closes the dialog and drops what was not sent. Unless `forced`, first asks whether to drop it. */
export async function chiudiModaleComanda(forced = false) {
  if (!isDisplayed(DIALOG)) return stopClock();
  if (!forced && hasUnsentChanges() && !(await confirmDropping())) return;
  stopClock();
  closeSheet(DIALOG);
  entry.CARRELLO_COMANDA = [];
  entry.ID_COMANDA_ATTUALE = null;
  allowClosing();
  afterClosing();
}

const confirmDropping = () =>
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
