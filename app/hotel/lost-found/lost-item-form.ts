/*
 * Holds the dialog in which staff enter an item left behind by a guest, and saves it. Opening the
 * dialog empties the fields and starts a new item; saving reads the fields, stores the photo if
 * there is one, and then writes the record through `addLostItem`. The dialog can be opened again
 * while a save is running, so each save remembers which opening it belongs to and leaves a later
 * one alone.
 */
import { html } from 'lit-html';
import { latestOnly } from '../../ground/latest';
import { element, emptyFields, field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { LAST_DAY } from '../../register/period';
import { calendarDay } from '../../shell/dates';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, text } from '../../shell/dictionary';
import { locked, unlock } from '../../shell/locked';
import { inField, storePhoto } from '../../shell/photo-storage';
import { compressImageFile } from '../../shell/pictures';
import { save } from '../../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { addLostItem, newLostItem } from './lost-item-record';
import { loadOggettiSmarriti } from './lost-items';

const DIALOG = 'modal-oggetto-smarrito';
const FIELDS = 'lf-fields';
/**
 * `saveOggettoSmarrito` unpacks the values by position, so a change of order here must be made
 * there too.
 */
const TEXT_FIELDS = ['lf-camera', 'lf-descrizione', 'lf-posizione'] as const;

/** Dialog for an item that a guest has left behind. */
export const lostItemForm: Sheet = {
  id: DIALOG,
  needsServer: false,
  heading: html`🧸 ${label('lf_titolo_testo')}`,
  close: closeAddOggettoModal,
  content: html`
    <div id=${FIELDS} class="stack">
      <div class="pair">
        <label class="field">
          ${label('lf_lbl_data')}
          <input id="lf-data" type="date" data-past max=${LAST_DAY} />
        </label>
        <label class="field">
          ${label('lf_lbl_zona')}
          <input id="lf-camera" type="text" autocomplete="off" data-i18n-placeholder="lf_ph_zona" />
        </label>
      </div>
      <label class="field">
        ${label('lf_lbl_desc')}
        <input id="lf-descrizione" type="text" autocomplete="off" data-i18n-placeholder="lf_ph_desc" />
      </label>
      <label class="field">
        ${label('lf_lbl_pos')}
        <input id="lf-posizione" type="text" autocomplete="off" data-i18n-placeholder="lf_ph_pos" />
      </label>
      <label class="field">
        ${label('lf_lbl_foto')}
        <input id="lf-foto" type="file" accept="image/*" capture="environment" />
      </label>
    </div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${closeAddOggettoModal}>${label('sys_modal_annulla')}</button>
      <button id="btn-save-oggetto" type="button" class="btn" @click=${saveOggettoSmarrito}>
        💾 ${label('lf_btn_salva_testo')}
      </button>
    </div>
  `,
};

/** Detects that the dialog was opened for another item, which is possible while the previous one is being saved. */
const nextItem = latestOnly();
/**
 * Replaced at each opening. A running save keeps the function it started with, which then answers
 * false.
 */
let isCurrentItem = nextItem();

export function openAddOggettoModal() {
  isCurrentItem = nextItem();
  // A save of the previous item may still have the fields locked.
  unlock(element(FIELDS)!);
  emptyFields(element(FIELDS)!);
  // Must follow `emptyFields`, which would clear the date again.
  field('lf-data').value = calendarDay();
  openSheet(DIALOG, 'lf-camera');
}

/**
 * Leaves `isCurrentItem` alone: a save that ends after the dialog was closed still reports its
 * success, unless another item has been opened since.
 */
export function closeAddOggettoModal() {
  closeSheet(DIALOG);
}

/** Saves the item with its photo, if there is one. */
export async function saveOggettoSmarrito() {
  const store = openStore();
  if (!store) return;
  // All fields are read before the first `await`, because a new opening empties them while this
  // save is still running.
  const data_ritrovamento = field('lf-data').value;
  const [camera, descrizione, posizione_magazzino] = TEXT_FIELDS.map((id) => field(id).value.trim());
  const photo = field('lf-foto').files?.[0];
  if (!data_ritrovamento || !camera || !descrizione || !posizione_magazzino)
    return showCustomAlert(text('js_alert_compila_campi_lf'), text('js_dati_mancanti'));

  // Firestore gives the reference its id without writing anything. The photo is stored before the
  // record exists, yet `inField` can already name the record's field.
  const record = newLostItem(store);
  // Keeps the function, not its answer, so that it can be asked again once the save has ended.
  const isStillOpen = isCurrentItem;
  const saved = await locked(element(FIELDS)!, () =>
    save({
      button: 'btn-save-oggetto',
      says: text('js_salvataggio_in_corso'),
      // Its result reaches `write` as `file`. Without a photo both fields are `null`, not
      // `undefined`, which Firestore rejects by default. The time in the path keeps photos of the
      // same name apart: "foto.jpg" stored at 1000 ms becomes "1000_foto.jpg".
      prepare: async () => {
        if (!photo) return { file_url: null, file_path: null };
        const small = await compressImageFile(photo);
        const file_path = `locali/${store}/lost_found/${Date.now()}_${small.name}`;
        return { file_path, file_url: await storePhoto(small, file_path, [inField(record, 'file_url')]) };
      },
      write: (file) =>
        addLostItem(store, record, { data_ritrovamento, camera, descrizione, posizione_magazzino, ...file }),
      failed: (error) => {
        // If the next item is already open, the title names the failed one, so that the error is
        // not taken for the new entry.
        const title = isStillOpen() ? text('js_errore') : `${text('js_errore')}: ${descrizione}`;
        return showFailure(text('js_errore_salvataggio'), error, title, '❌');
      },
    }),
  );
  if (!saved) return;
  // The list is reloaded even if the next item is being entered, since the saved one belongs in it
  // either way.
  loadOggettiSmarriti();
  // If the user is already entering the next item, show no message: it would seem to be about that item.
  if (!isStillOpen()) return;
  showCustomAlert(text('js_oggetto_salvato_ok'), text('js_operazione_completata'), '🧸');
  closeAddOggettoModal();
}
