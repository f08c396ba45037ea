import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../../ground/files';
import { element, field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { recordOrigin } from '../../register/record-origin';
import { calendarDay, dateText, timeText } from '../../shell/dates';
import { spoken, text } from '../../shell/dictionary';
import { listed } from '../../shell/listed';
import { isNonCompliant } from '../../shell/print-texts';
import { type EntryKind, followEntries, type ListedEntry } from './legionella-record';
import { boundsOf, type Period } from './water';

const PLACES: Record<EntryKind, string> = {
  temperature: 'leg-temp-history',
  checklist: 'leg-chk-history',
  documento: 'leg-doc-history',
};

const FIRST_YEAR = 2024;

/** The legionella entries of one kind, such as water checks, below their period filters. */
export const history = (kind: EntryKind) => {
  const button = (period: 'ALL' | 15 | 30, name: string) => html`
    <button
      id="leg-filt-${period}-${kind}"
      type="button"
      class="btn btn-quiet"
      aria-pressed="false"
      @click=${() => loadLegionellaLogs(kind, period)}
    >${name}</button>
  `;
  const thisYear = Number(calendarDay().slice(0, 4));
  const years = Array.from({ length: thisYear - FIRST_YEAR + 1 }, (_, past) => thisYear - past);
  return html`
    <section class="stack">
      <div class="filters">
        <div class="filters-periods">
          ${button('ALL', text('js_tutti'))} ${button(15, text('js_15gg'))} ${button(30, text('js_30gg'))}
        </div>
        <select
          id="leg-filt-year-${kind}"
          aria-label=${text('js_scegli_anno')}
          @change=${({ target }: Event) => yearChosen(kind, (target as HTMLSelectElement).value)}
        >
          <option value="">${text('js_scegli_anno')}</option>
          ${years.map((year) => html`<option value="YEAR_${year}">${year}</option>`)}
        </select>
      </div>
      <div id=${PLACES[kind]}></div>
    </section>
  `;
};

const yearChosen = (kind: EntryKind, year: string) => year && loadLegionellaLogs(kind, year as Period);

/** Shows the legionella entries of one kind in a period, and marks the button of that period. */
export function loadLegionellaLogs(kind: EntryKind, period: Period = 30) {
  const store = openStore();
  const place = element(PLACES[kind]);
  if (!store || !place) return;
  for (const offered of ['ALL', 15, 30])
    element(`leg-filt-${offered}-${kind}`)!.ariaPressed = String(offered === period);
  field(`leg-filt-year-${kind}`).value = String(period).startsWith('YEAR_') ? String(period) : '';
  render(html`<p class="empty">${text('js_sincro_archivio')}</p>`, place);
  followEntries(store, kind, boundsOf(period), (found) =>
    render(listed(found, row, text('js_nessun_dato_periodo_leg'), 'records'), place),
  );
}

function row(entry: ListedEntry) {
  const isOut = isNonCompliant(entry.esito);
  const tone = isOut ? 'bad' : entry.tipo === 'documento' ? 'report' : 'ok';
  const moment = `📅 ${dateText(entry.timestamp)} - ${timeText(entry.timestamp)}`;
  return html`
    <li class=${tone}>
      ${CONTENTS[entry.tipo](entry)} ${recordOrigin(moment, entry.operatore)}
    </li>
  `;
}

const CONTENTS: Record<EntryKind, (entry: ListedEntry) => unknown> = {
  temperature: ({ boiler, ritorno, fredda, note }) => html`
    <p class="record-name water-values">
      ${degrees('Boiler:', boiler)} ${degrees(spoken('Ritorno:', 'Return:'), ritorno)} ${degrees(spoken('Fredda:', 'Cold:'), fredda)}
    </p>
    <p class="record-more water-verdict">${note}</p>
  `,
  checklist: ({ operazioni, note }) => html`
    <p class="record-name"><strong>✔️ ${operazioni!.join(' + ')}</strong></p>
    <p class="record-more">${note}</p>
  `,
  documento: ({ doc_type, esito, file_url }) => {
    const address = fileAddress(file_url);
    return html`
      <p class="record-name"><strong>${doc_type}</strong></p>
      <p class="record-more">${esito}</p>
      ${
        address
          ? html`<a class="record-action" href=${address} target="_blank" rel="noopener">${text('js_apri_documento')}</a>`
          : nothing
      }
    `;
  },
};

const degrees = (point: string, value: number | null | undefined) =>
  html`<span>${point} <b>${value == null ? '-' : `${value}°C`}</b></span>`;
