import { html, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { auth } from '../../ground/cloud';
import { element, field } from '../../ground/page';
import { readSoon } from '../../ground/reading';
import { select } from '../../ground/selection';
import { openStore } from '../../ground/state';
import { showCustomAlert } from '../../shell/dialogs';
import { type TextKey, text } from '../../shell/dictionary';
import { saveForm } from '../../shell/saving';
import { changeField } from '../../shell/typing';
import { storeRecords } from '../../stores/store-record';
import { history, loadLegionellaLogs } from './history';
import { addEntry } from './legionella-record';

/** Treatments against standing water. Records contain only the part of the title before the character `upTo`. */
const OPERATIONS: [id: string, title: TextKey, about: TextKey, upTo: string][] = [
  ['leg-chk-flussaggio', 'js_flussaggio', 'js_flussaggio_desc', '('],
  ['leg-chk-decalc', 'js_decalc', 'js_decalc_desc', '/'],
  ['leg-chk-filtri', 'js_filtri', 'js_filtri_desc', '/'],
];

export function renderLegionellaChecklistUI(place: HTMLElement) {
  render(keyed(Symbol(), tab()), place);
  loadLegionellaLogs('checklist');
  offerRooms();
}

const tab = () => html`
  <div class="managed">
    <div class="managed-form">
      <form class="card stack long-form" @submit=${saveLegionellaChecklist}>
        <header>
          <h2>${text('js_prev_stagnante')}</h2>
          <p class="muted small">${text('js_prev_stagnante_desc')}</p>
        </header>
        ${OPERATIONS.map(
          ([id, title, about]) => html`
            <label class="switch">
              <span><strong>${text(title)}</strong><small>${text(about)}</small></span>
              <input id=${id} type="checkbox" />
            </label>
          `,
        )}
        <input
          id="leg-chk-note"
          type="text"
          autocomplete="off"
          placeholder=${text('js_note_flussaggio')}
          aria-label=${text('js_note_flussaggio')}
        />
        <div id="leg-rooms-chips" class="small"></div>
        <button id="btn-save-leg-check" type="submit" class="btn">${text('js_registra_prev')}</button>
      </form>
    </div>
    ${history('checklist')}
  </div>
`;

/** Offers the company's rooms as buttons, so that users need not type their names. */
async function offerRooms() {
  const place = element('leg-rooms-chips')!;
  render(html`<p class="muted">${text('js_ricerca_camere')}</p>`, place);
  try {
    const rooms = await readSoon(select({ from: storeRecords(), where: [['type', '==', 'rooms']] }));
    render(
      rooms.empty ? html`<p class="muted">${text('js_nessuna_camera_conf')}</p>` : chips(rooms.docs),
      place,
    );
  } catch (error) {
    console.warn(error);
  }
}

const chips = (rooms: { id: string }[]) => html`
  <p class="muted">${text('js_agg_rapida_camere')}</p>
  <div class="toolbar flushed-rooms">
    ${rooms.map(
      ({ id }) =>
        html`<button type="button" class="btn btn-quiet" @click=${() => appendLegionellaRoom(id)}>+ ${id}</button>`,
    )}
  </div>
`;

/** Adds a room's name to the field for notes. */
export function appendLegionellaRoom(room: string) {
  const note = element<HTMLInputElement>('leg-chk-note');
  if (note) changeField(note, withRoom(note.value, room));
}

const withRoom = (note: string, room: string) => (/\S$/.test(note) ? `${note}, ${room}` : note + room);

export async function saveLegionellaChecklist() {
  const store = openStore();
  if (!store || !auth.currentUser) return;
  const done = OPERATIONS.filter(([id]) => field(id).checked);
  const note = field('leg-chk-note').value.trim();
  if (!done.length) return showCustomAlert(text('js_spunta_prevenzione'), text('js_nessuna_operazione'));
  const operazioni = done.map(([, title, , upTo]) => text(title).split(upTo)[0]!.trim());
  const saved = await saveForm('btn-save-leg-check', {
    says: text('js_salvataggio'),
    write: () =>
      addEntry(
        store,
        {
          tipo: 'checklist',
          operazioni,
          esito: text('js_manutenzione_eseguita'),
          note: note || text('js_nessuna_nota_agg'),
        },
        {
          esito: 'COMPLETED',
          macchinario: 'Prevenzione Legionella',
          azione: operazioni.join(' + ') + (note && ` (${note})`),
        },
      ),
  });
  if (saved) await showCustomAlert(text('js_int_prev_registrato'), text('js_successo'));
}
