import { html, nothing } from 'lit-html';
import type { Row } from '../ground/bulk';
import { auth } from '../ground/cloud';
import { element } from '../ground/page';
import { reasonOf, showCustomAlert, showCustomConfirm, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { askPassword, isWrongPassword, verifyPassword } from '../shell/password-dialog';
import type { StoreRecord } from '../stores/store-record';
import { deleteRecords } from './reset-record';
import { chosenStore } from './target';

/** Deletes a store's history: see `deleteRecords`. The technician has to confirm with their password. */
export async function wipeLocaleData() {
  if (!auth.currentUser) return;
  const store = await chosenStore();
  if (!store || !(await isSure(store))) return;
  const password = await askPassword({
    name: 'wipe',
    title: spoken('Sicurezza Tech', 'Technician Security'),
    message: spoken(
      html`Per autorizzare l'azzeramento di <strong>${store}</strong>, inserisci la tua password.`,
      html`To authorise the reset of <strong>${store}</strong>, type your password.`,
    ),
    placeholder: 'Password Tech...',
    confirm: 'WIPE DATA',
  });
  if (password === null)
    return showCustomAlert(
      spoken(html`❌ Factory Reset annullato.`, html`❌ Factory reset cancelled.`),
      spoken('Annullato', 'Cancelled'),
    );

  const progress = document.createElement('p');
  const working = spoken(
    html`⏳ Azzeramento in corso, non chiudere l'app... ${progress}`,
    html`⏳ Reset in progress, do not close the app... ${progress}`,
  );
  let hasBegun = false;
  const reset = verifyPassword(password).then(() =>
    deleteRecords(store, (deleted, all) => {
      hasBegun = true;
      progress.textContent = `${deleted.toLocaleString('it')} / ${all.toLocaleString('it')}`;
    }),
  );
  try {
    await whileBusy(reset, working, 'WIPE DATA', '🔥');
    element(noticeOf(store))?.remove();
    await showCustomAlert(
      spoken(
        html`✅ I dati operativi di ${store} sono stati azzerati con successo!`,
        html`✅ The records of ${store} have been deleted!`,
      ),
      spoken('Factory Reset Completato', 'Factory Reset Completed'),
    );
  } catch (error) {
    if (isWrongPassword(error))
      await showCustomAlert(
        spoken(
          html`❌ Password errata! Operazione di sicurezza negata.`,
          html`❌ Wrong password! The reset was refused.`,
        ),
        text('js_accesso_negato'),
      );
    else
      await showCustomAlert(
        html`
          ${spoken("Errore durante l'azzeramento", 'The reset has failed')}: ${reasonOf(error as Error)}
          ${hasBegun ? incomplete(store) : nothing}
        `,
        text('js_err_critico'),
      );
  }
}

/** Warns of stores whose reset has not finished. */
export const interruptionNotices = (stores: Row<StoreRecord>[]) =>
  stores
    .filter(({ data }) => data.in_azzeramento)
    .map(({ id }) => html`<div id=${noticeOf(id)}>${incomplete(id)}</div>`);

const noticeOf = (store: string) => `tech-interrupted-${store}`;

const incomplete = (store: string) => html`
  <p class="notice bad">
    ${spoken(
      html`
        L'azzeramento di <strong>${store}</strong> è iniziato e non è finito: i suoi dati possono essere stati eliminati solo in parte.
        Ripetilo per completarlo.
      `,
      html`
        The reset of <strong>${store}</strong> was started but not finished: some of its records may still be there. Repeat it
        to complete it.
      `,
    )}
  </p>
`;

const isSure = (store: string) =>
  showCustomConfirm(
    spoken(
      html`
        ⚠️ <strong>AZZERAMENTO DATI (FACTORY RESET)</strong><br /><br />
        Stai per eliminare TUTTI i registri operativi (Temperature, Merci, Checklist, Lavanderia, ecc.) del locale
        <strong>${store}</strong><br /><br />
        Le impostazioni e i macchinari rimarranno intatti.
        <p class="notice bad">Questa operazione è distruttiva e NON reversibile. Sicuro di voler procedere?</p>
      `,
      html`
        ⚠️ <strong>FACTORY RESET</strong><br /><br />
        You are about to delete ALL records (temperatures, goods, checklists, laundry and so on) of the store
        <strong>${store}</strong><br /><br />
        Its settings and its equipment stay as they are.
        <p class="notice bad">This cannot be undone. Are you sure?</p>
      `,
    ),
    spoken('Zona Pericolo', 'Danger Zone'),
    '🔥',
  );
