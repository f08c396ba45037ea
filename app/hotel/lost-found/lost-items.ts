/*
 * Shows the lost items of the open store and lets staff mark one as returned. `lostItems` gives
 * the frame with the filter and an empty list; `loadOggettiSmarriti` fills that list, at each
 * change of the filter and after each attempt to return an item. Every load and every reset takes
 * a new turn from `nextDraw`, so an answer that arrives late cannot overwrite a newer list. The
 * frame must be in the page before anything is loaded or reset.
 */
import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../../ground/files';
import { latestOnly } from '../../ground/latest';
import { element, field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { dateText } from '../../shell/dates';
import { showCustomAlert, showCustomPrompt, showFailure } from '../../shell/dialogs';
import { label, richText, spoken, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { save } from '../../shell/saving';
import {
  GivenBackAlready,
  type ListedLostItem,
  type LostState,
  readLostItems,
  returnLostItem,
} from './lost-item-record';
import { visualizzaFotoSmarrito } from './photo-viewer';

export const LOST_ITEMS = 'reception-smarriti';

/** The items that guests have left in the current room, with a filter by state and a button to register one. */
export const lostItems = (register: () => void) => html`
  <header class="toolbar">
    <h3 class="push">${label('rooms_reg_lost_found')}</h3>
    <button type="button" class="btn" @click=${register}>
      <span class="sign">➕</span> ${label('rooms_btn_registra_ogg')}
    </button>
  </header>
  <select id="lf-filter-stato" data-i18n-label="rooms_reg_lost_found" @change=${loadOggettiSmarriti}>
    <option value="IN_GIACENZA" data-i18n="rooms_opt_giacenza"></option>
    <option value="RESTITUITO" data-i18n="rooms_opt_restituito"></option>
    <option value="ALL" data-i18n="rooms_opt_tutti"></option>
  </select>
  <div id="lf-list"></div>
`;

const put = (content: unknown) => render(content, element('lf-list')!);

/**
 * Shared by loading and resetting: each call makes the functions returned earlier answer false.
 */
const nextDraw = latestOnly();

/** Resets the filter and the list, so that nothing of the previous room is shown. */
export function resetLostItems() {
  // The result is not needed. The call alone outdates a read still under way, which would
  // otherwise draw the previous room's items into the emptied list.
  nextDraw();
  // Setting the value in code fires no `change` event, so this does not start a load.
  field('lf-filter-stato').value = 'IN_GIACENZA';
  put(nothing);
}

export async function loadOggettiSmarriti() {
  const store = openStore();
  if (!store) return;
  // Taken before the `await`, so that the order of the requests decides, not the order of the
  // answers. If the user picks "RESTITUITO" and then "ALL", a slow first answer is dropped.
  const isLatest = nextDraw();
  put(html`<p class="empty">${text('js_caricamento_archivio')}</p>`);
  const wanted = field('lf-filter-stato').value as LostState | 'ALL';
  try {
    // "ALL" is not a stored state. `undefined` makes `readLostItems` read without a condition.
    const found = await readLostItems(store, wanted === 'ALL' ? undefined : wanted);
    if (isLatest()) put(listed(found, row, text('js_nessun_oggetto_filtri'), 'records'));
  } catch (error) {
    console.warn(error);
    // The failure of an outdated read is logged but not shown, since a newer load or a reset owns
    // the list by now.
    if (isLatest()) put(html`<p class="notice bad" role="alert">${text('js_errore_caricamento')}</p>`);
  }
}

/**
 * The state decides the row: an item in storage shows its place and a button to return it, a
 * returned one shows when, how and by whom. The photo button depends only on whether `fileAddress`
 * gives an address.
 */
function row(item: ListedLostItem) {
  const isReturned = item.stato === 'RESTITUITO';
  const tone = isReturned ? 'ok' : 'warn';
  const photo = fileAddress(item.file_url);
  return html`
    <li class="lost-item ${tone}">
      <p class="record-name"><strong>${item.descrizione}</strong></p>
      <p class="record-outcome">
        <span class="chip ${tone}">${text(isReturned ? 'js_badge_consegnato' : 'js_badge_giacenza')}</span>
      </p>
      <p class="record-more">
        <b>${text('lf_lbl_zona')}:</b> ${item.camera}<br />
        <b>${text('lf_lbl_data')}:</b> ${item.data_ritrovamento && dateText(item.data_ritrovamento)}<br />
        ${isReturned ? returned(item) : html`<b>${text('rooms_posizione_magazzino')}</b> ${item.posizione_magazzino}`}
      </p>
      <div class="record-action toolbar">
        ${
          isReturned
            ? nothing
            : html`<button type="button" class="btn btn-quiet" @click=${() => restituisciOggetto(item.id, item.descrizione)}>
                📦 ${text('rooms_btn_restituisci')}
              </button>`
        }
        ${
          photo
            ? html`<button type="button" class="btn btn-quiet" @click=${() => visualizzaFotoSmarrito(photo)}>
                ${text('rooms_btn_vedi_foto')}
              </button>`
            : nothing
        }
      </div>
    </li>
  `;
}

/**
 * The fallbacks use `||`, so an empty text is replaced as well as a missing one.
 */
const returned = ({ data_restituzione, note_restituzione, operatore_restituzione }: ListedLostItem) => html`
  <b>${text('rooms_restituito_il')}</b> ${data_restituzione ? dateText(data_restituzione) : 'N/D'}<br />
  <b>${text('rooms_nota_restituzione')}</b> ${note_restituzione || text('rooms_consegnato_mano')}<br />
  <b>${text('rooms_da_operatore')}</b> ${operatore_restituzione || 'Staff'}
`;

/** Asks how an item was returned, and saves it. */
export async function restituisciOggetto(id: string, descrizione: string) {
  // Read before the prompt, so the return is saved in the store from which the item was picked,
  // even if another is open by the time the user answers.
  const store = openStore();
  if (!store) return;
  const note = await showCustomPrompt(
    richText('js_prompt_restituzione_msg', { descrizione }),
    text('js_prompt_restituzione_ph'),
    text('js_prompt_restituzione_titolo'),
  );
  // Only `null` stops here. An empty note goes on, and `returnLostItem` then stores the default
  // text.
  if (note === null) return;
  const done = await save({
    write: () => returnLostItem(store, id, note, text('rooms_nota_default')),
    // The list may be outdated, so `returnLostItem` checks the state again in its transaction. If
    // the item is already returned or gone, the user gets an explanation instead of a failure
    // message.
    failed: (error) =>
      error instanceof GivenBackAlready
        ? showCustomAlert(
            spoken(
              html`Questo oggetto è già stato restituito da un collega.`,
              html`A colleague has already given this item back.`,
            ),
            text('js_prompt_restituzione_titolo'),
          )
        : showFailure(text('js_errore_restituzione'), error, text('js_errore'), '❌'),
  });
  if (done) showCustomAlert(text('js_oggetto_restituito_ok'), text('js_operazione_completata'), '📦');
  // Runs after a failure too: an item that a colleague has returned then disappears from the list
  // of those in storage.
  loadOggettiSmarriti();
}
