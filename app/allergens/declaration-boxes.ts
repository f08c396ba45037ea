import { html, render } from 'lit-html';
import { element } from '../ground/page';
import { label, spokenLabel, text } from '../shell/dictionary';
import { type Allergen, EU_ALLERGENS } from './eu-allergens';
import { PROCESSING } from './processing';

/** A checkbox for each of the 14 allergens. */
export const allergenBoxes = html`
  <fieldset class="alg-group">
    <legend>${label('opt_sel_allergeni')}</legend>
    <div id="alg-eu-allergens" class="alg-choices"></div>
    <p id="alg-unreadable" class="notice hidden">
      ${spokenLabel(
        '⚠️ Alcuni allergeni salvati non si possono leggere. Restano nella scheda.',
        '⚠️ Some of the stored allergens cannot be read. They stay on the sheet.',
      )}
    </p>
  </fieldset>
`;

/** A checkbox for each processing note, such as "thawed". */
export const processingBoxes = html`
  <fieldset class="alg-group">
    <legend>${label('opt_stato_prod')}</legend>
    <div id="alg-processing">
      ${PROCESSING.map(
        ([sentence, icon, caption]) => html`
          <label class="alg-tick"><input type="checkbox" value=${sentence} /> <span>${icon} ${label(caption)}</span></label>
        `,
      )}
    </div>
  </fieldset>
`;

const nameOf = ({ id, name }: Allergen) => text(`js_alg_${id}` as 'js_alg_latte') || name;

/** The text that a sheet stores for an allergen. */
export const entryOf = (allergen: Allergen) => `${allergen.icon} ${nameOf(allergen)}`;

/** Long names need two lines on a phone: allows a break after "/". */
const breakAfterSlash = (name: string) =>
  name.split('/').map((part, place) => (place ? html`/<wbr />${part}` : part));

export const renderEuAllergens = () =>
  render(
    EU_ALLERGENS.map(
      (allergen) => html`
        <label><input type="checkbox" value=${allergen.id} /> ${breakAfterSlash(entryOf(allergen))}</label>
      `,
    ),
    element('alg-eu-allergens')!,
  );

const boxesIn = (place: string) => [...element(place)!.querySelectorAll<HTMLInputElement>('input')];

export const tickedIn = (place: string) =>
  boxesIn(place)
    .filter(({ checked }) => checked)
    .map(({ value }) => value);

export function tick(place: string, wanted: Iterable<string>) {
  const values = new Set(wanted);
  for (const box of boxesIn(place)) box.checked = values.has(box.value);
}
