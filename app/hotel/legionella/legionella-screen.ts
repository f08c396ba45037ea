import { html } from 'lit-html';
import type { Screen } from '../../frame/subsystem';
import { element } from '../../ground/page';
import { label } from '../../shell/dictionary';
import { renderLegionellaDocsUI } from './documents-tab';
import { renderLegionellaChecklistUI } from './prevention-tab';
import { renderLegionellaTempUI } from './temperature-tab';

const AREA = 'legionella-content-area';

const TABS: Record<string, [button: string, draw: (place: HTMLElement) => void]> = {
  temperature: ['btn-leg-temp', renderLegionellaTempUI],
  checklist: ['btn-leg-check', renderLegionellaChecklistUI],
  registro: ['btn-leg-reg', renderLegionellaDocsUI],
};

const tab = (id: string, icon: string, name: ReturnType<typeof label>) => html`
  <button id=${TABS[id]![0]} type="button" class="tab" @click=${() => switchLegionellaTab(id)}>
    <span class="water-icon" aria-hidden="true">${icon}</span> ${name}
  </button>
`;

/** The screen on which a store records its measures against legionella in the water. */
export const legionellaScreen: Screen = {
  mode: 'legionella',
  heading: ['legionella_titolo_testo', 'Registro Legionella'],
  content: html`
    <p class="muted">${label('legionella_sottotitolo')}</p>
    <nav class="tabs">
      ${tab('temperature', '🌡️', label('legionella_tab_temp_testo'))}
      ${tab('checklist', '📋', label('legionella_tab_fluss_testo'))}
      ${tab('registro', '📝', label('legionella_tab_doc_testo'))}
    </nav>
    <div id=${AREA}></div>
  `,
  opened: () => switchLegionellaTab('temperature'),
};

export function switchLegionellaTab(chosen: string) {
  for (const [id, [button]] of Object.entries(TABS))
    element(button)!.classList.toggle('active', id === chosen);
  const place = element(AREA);
  if (place) TABS[chosen]?.[1](place);
}
