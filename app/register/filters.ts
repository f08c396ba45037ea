import { html, nothing, type TemplateResult } from 'lit-html';
import { label, spokenLabel } from '../shell/dictionary';
import { LAST_DAY, OLDEST_DAY, type Preset } from './period';

interface Filters {
  id?: string;
  /** The everyday filters, such as the periods. Always visible. */
  atHand: TemplateResult;
  /** The less common filters. On a narrow page they fold away behind a button. */
  rest: TemplateResult;
}

/** The filters above a list of records: `filters({ atHand: periods(…), rest: html`<select>…` })`. */
export const filters = ({ id, atHand, rest }: Filters) => html`
  <section id=${id ?? nothing} class="filters">
    ${atHand}
    <button type="button" class="btn btn-quiet filters-button" aria-expanded="false" @click=${fold}>
      🔍 ${spokenLabel('Filtri', 'Filters')}
    </button>
    <div class="filters-rest">${rest}</div>
  </section>
`;

function fold({ currentTarget }: Event) {
  const button = currentTarget as HTMLElement;
  button.ariaExpanded = String(button.ariaExpanded !== 'true');
}

const CAPTIONS: Record<Preset, TemplateResult> = {
  oggi: label('reg_oggi'),
  settimana: label('reg_7gg'),
  quindici: spokenLabel('15gg', '15 days'),
  mese: label('reg_30gg'),
};

/** The usual periods as buttons; `markPreset` marks the one that is shown. */
export const periods = (offered: Preset[], choose: (preset: Preset) => void) => html`
  <div class="filters-periods">
    ${offered.map(
      (preset) => html`
        <button type="button" class="btn btn-quiet" data-preset=${preset} @click=${() => choose(preset)}>
          ${CAPTIONS[preset]}
        </button>
      `,
    )}
  </div>
`;

/** A date filter. Browsers fire `change` for each typed digit: `chosen` is not called while the date is invalid. */
export const dayFilter = (id: string, caption: TemplateResult, chosen: () => void) => html`
  <label class="filters-day">
    ${caption}
    <input
      id=${id}
      type="date"
      min=${OLDEST_DAY}
      max=${LAST_DAY}
      @change=${({ target }: Event) => (target as HTMLInputElement).validity.valid && chosen()}
    />
  </label>
`;
