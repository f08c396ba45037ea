import { html, nothing } from 'lit-html';
import type { Row } from '../ground/bulk';
import { auth } from '../ground/cloud';
import { element } from '../ground/page';
import { reasonOf, showCustomAlert, showCustomConfirm, whileBusy } from '../shell/dialogs';
import { askPassword, isWrongPassword, provePassword } from '../shell/password-dialog';
import type { StoreRecord } from '../stores/store-record';
import { deleteRecords } from './reset-record';
import { chosenStore } from './target';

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
  let hasBegun = false;
  const reset = provePassword(password).then(() =>
    deleteRecords(store, (deleted, all) => {
      hasBegun = true;
      progress.textContent = `${deleted.toLocaleString('it')} / ${all.toLocaleString('it')}`;
    }),
  );
  try {
    await whileBusy(reset, working, 'WIPE DATA', '🔥');
    element(noticeOf(store))?.remove();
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
          ${hasBegun ? incomplete(store) : nothing}
        `,
        'Errore Critico',
      );
  }
}

/** Names the stores that have lost only a part of their records. */
export const interruptionNotices = (stores: Row<StoreRecord>[]) =>
  stores
    .filter(({ data }) => data.in_azzeramento)
    .map(({ id }) => html`<div id=${noticeOf(id)}>${incomplete(id)}</div>`);

const noticeOf = (store: string) => `tech-interrupted-${store}`;

const incomplete = (store: string) => html`
  <p class="notice bad">
    L'azzeramento di <strong>${store}</strong> è iniziato e non è finito: i suoi dati possono essere stati eliminati solo in parte.
    Ripetilo per completarlo.
  </p>
`;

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
