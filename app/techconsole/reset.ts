import { html, nothing } from 'lit-html';
import { auth } from '../ground/cloud';
import { reasonOf, showCustomAlert, showCustomConfirm, whileBusy } from '../shell/dialogs';
import { askPassword, isWrongPassword, provePassword } from '../shell/password-dialog';
import { deleteRecords } from './reset-record';
import { chosenStore } from './target';

/** Remembers on this device which store is being reset, so that an end half-way is not taken for the end. */
const BEGUN = 'haccp_reset_begun';

/** Deletes all that a store has recorded, once the technician's own password has been typed again. */
export async function wipeLocaleData() {
  if (!auth.currentUser) return;
  const store = await chosenStore();
  if (!store || !(await isSure(store))) return;
  const password = await askPassword({
    name: 'wipe',
    title: 'Sicurezza Tech',
    message: html`Per autorizzare l'azzeramento di <strong>${store}</strong>, inserisci la tua password.`,
    placeholder: 'Password Tech...',
    confirm: 'WIPE DATA',
  });
  if (password === null) return showCustomAlert(html`❌ Factory Reset annullato.`, 'Annullato');

  const progress = document.createElement('p');
  const working = html`⏳ Azzeramento in corso, non chiudere l'app... ${progress}`;
  const reset = provePassword(password).then(() =>
    deleteRecords(store, (deleted, all) => {
      localStorage.setItem(BEGUN, store);
      progress.textContent = `${deleted.toLocaleString('it')} / ${all.toLocaleString('it')}`;
    }),
  );
  try {
    await whileBusy(reset, working, 'WIPE DATA', '🔥');
    localStorage.removeItem(BEGUN);
    await showCustomAlert(
      html`✅ I dati operativi di ${store} sono stati azzerati con successo!`,
      'Factory Reset Completato',
    );
  } catch (error) {
    if (isWrongPassword(error))
      await showCustomAlert(html`❌ Password errata! Operazione di sicurezza negata.`, 'Accesso Negato');
    else
      await showCustomAlert(
        html`
          Errore durante l'azzeramento: ${reasonOf(error as Error)}
          ${interruptionNotice([store])}
        `,
        'Errore Critico',
      );
  }
}

/** Says that a store has lost only a part of its records, where it is one of these. */
export function interruptionNotice(stores: string[]) {
  const store = localStorage.getItem(BEGUN);
  if (!store || !stores.includes(store)) return nothing;
  return html`
    <p class="notice bad">
      L'azzeramento di <strong>${store}</strong> si è interrotto: i suoi dati possono essere stati eliminati solo in parte.
      Ripetilo per completarlo.
    </p>
  `;
}

const isSure = (store: string) =>
  showCustomConfirm(
    html`
      ⚠️ <strong>AZZERAMENTO DATI (FACTORY RESET)</strong><br /><br />
      Stai per eliminare TUTTI i registri operativi (Temperature, Merci, Checklist, Lavanderia, ecc.) del locale
      <strong>${store}</strong><br /><br />
      Le impostazioni e i macchinari rimarranno intatti.
      <p class="notice bad">Questa operazione è distruttiva e NON reversibile. Sicuro di voler procedere?</p>
    `,
    'Zona Pericolo',
    '🔥',
  );
