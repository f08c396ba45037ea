import { html, nothing, render } from 'lit-html';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { element } from '../ground/page';
import { label } from '../shell/dictionary';

/** The containers for all management views and tiles. */
export const managementTiles = html`<div id="management-tiles" class="tiles"></div>`;
export const managementViews = html`<div id="management-views"></div>`;

/** Draws the management views of other subsystems, hidden at first, and a tile that opens each. */
export function drawManagementViews(views: ManagementView[]) {
  render(views.map(tileOf), element('management-tiles')!);
  render(views.map(sectionOf), element('management-views')!);
}

const tileOf = ({ tile }: ManagementView) => html`
  <button id=${tile.id ?? nothing} type="button" class="tile" @click=${tile.open}>
    <strong>${tile.icon} ${tile.heading}</strong>
    <span class="muted small">${tile.hint}</span>
    <span class="tile-action">${tile.action}</span>
  </button>
`;

const sectionOf = ({ id, heading, content }: ManagementView) => html`
  <section id=${id} class="stack hidden">
    <header class="toolbar">
      ${backButton()}
      <h2>${heading}</h2>
    </header>
    ${content}
  </section>
`;

export const backButton = (id?: string) => html`
  <button id=${id ?? nothing} type="button" class="btn btn-quiet" @click=${backToLocaliList}>
    ⬅️ ${label('opt_indietro_testo')}
  </button>
`;

/** Returns from any view of the options screen to the list of stores. */
export const backToLocaliList = () => showManagementView('admin-view-locali');
