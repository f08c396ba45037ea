import { html } from 'lit-html';
import { auth } from '../../ground/cloud';
import { element } from '../../ground/page';
import { openStore } from '../../ground/state';
import { operatorName } from '../../register/register-record';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { spoken } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { justifyLostPhase } from '../lost-phase-record';

/** Justifies a missed phase with the reason in the field `giustifica-<id>`. None of our screens contains this field. */
export async function salvaGiustificazione(id: string) {
  const store = openStore();
  const reason = element<HTMLInputElement>(`giustifica-${id}`)?.value.trim();
  if (!reason)
    return showCustomAlert(
      spoken(
        html`Inserisci una motivazione valida per giustificare la fase persa.`,
        html`Enter a valid reason to justify the missed phase.`,
      ),
      spoken('Motivazione Obbligatoria', 'Reason Required'),
      '⚠️',
    );
  if (!store || !auth.currentUser) return;
  const failed = (error: Error) =>
    showFailure(
      spoken('Errore durante il salvataggio: ', 'Could not save: '),
      error,
      spoken('Errore', 'Error'),
      '❌',
    );
  if (!(await save({ write: () => justifyLostPhase(store, id, reason, operatorName()), failed }))) return;
  await showCustomAlert(
    spoken(
      html`La fase è stata giustificata e firmata. Verrà riportata nel PDF ufficiale.`,
      html`The phase has been justified and signed. It will appear in the official PDF.`,
    ),
    spoken('Operazione Eseguita', 'Done'),
    '✅',
  );
}
