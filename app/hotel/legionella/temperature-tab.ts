/*
 * Draws the form for a check of the water temperatures beside its history, and saves what was
 * entered. Submitting leads to `saveLegionellaTemp`, which reads the inputs back from the page by
 * their ids, compares the numbers with the limits in `water.ts`, asks for confirmation if one is
 * outside, and then hands a log entry and a register record to `addEntry`. Until then, the values
 * exist only in the inputs.
 */
import { html, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { auth } from '../../ground/cloud';
import { typedNumber } from '../../ground/numbers';
import { field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { showCustomAlert, showCustomConfirm } from '../../shell/dialogs';
import { richText, spoken, type TextKey, text } from '../../shell/dictionary';
import { isMistypedTemperature } from '../../shell/mistyped';
import { saveForm } from '../../shell/saving';
import { history, loadLegionellaLogs } from './history';
import { addEntry } from './legionella-record';
import { deviationsOf, type Point, registerTextOf, type WaterTemperatures } from './water';

/**
 * The point is both a key of `WaterTemperatures` and the end of the input's id, so drawing and
 * reading must go through this same list. The examples are functions, so that their text is looked
 * up at each drawing instead of once when the module loads.
 */
const FIELDS: [point: Point, name: TextKey, example: () => string][] = [
  ['boiler', 'js_boiler', () => text('js_ph_gradi')],
  ['ritorno', 'js_ritorno_acqua', () => spoken('Es. 52.0', 'E.g. 52.0')],
  ['fredda', 'js_acqua_fredda', () => spoken('Es. 18.0', 'E.g. 18.0')],
];

const fieldOf = (point: Point) => field(`leg-temp-${point}`);

/** Shows the water check, with empty fields each time. */
export function renderLegionellaTempUI(place: HTMLElement) {
  // A new symbol never equals the previous key, so lit-html builds new inputs. With a constant key
  // it would update the old ones in place, and typed values would stay.
  render(keyed(Symbol(), tab()), place);
  loadLegionellaLogs('temperature');
}

/** Keeps a limit such as "(Norma: > 60°C)" on one line. */
const withoutBreakInLimit = (name: string) =>
  name.replace(/\(.*\)/, (limit) => limit.replaceAll(' ', '\u00a0'));

const tab = () => html`
  <div class="managed">
    <div class="managed-form">
      <form class="card stack" novalidate @submit=${saveLegionellaTemp}>
        <header>
          <h2>${text('js_ril_rete_idrica')}</h2>
          <p class="muted small">${text('js_ril_rete_desc')}</p>
        </header>
        ${FIELDS.map(
          ([point, name, example]) => html`
            <label class="field">
              <span>${withoutBreakInLimit(text(name))}</span>
              <span class="water-field">
                <input id="leg-temp-${point}" type="text" inputmode="decimal" autocomplete="off" placeholder=${example()} />
                °C
              </span>
            </label>
          `,
        )}
        <button id="btn-save-leg-temp" type="submit" class="btn">${text('js_salva_verifica')}</button>
      </form>
    </div>
    ${history('temperature')}
  </div>
`;

/** Saves a water check. Values outside their limits are saved too, once the user has confirmed the warning. */
export async function saveLegionellaTemp() {
  const store = openStore();
  if (!auth.currentUser) return showCustomAlert(text('js_err_no_utente'), text('js_errore'));
  if (!store) return;
  // Tests the text and not the number, so "0" counts as filled in, while blanks alone do not.
  const filled = FIELDS.map(([point]) => point).filter((point) => fieldOf(point).value.trim());
  if (!filled.length) return showCustomAlert(text('js_inserisci_almeno_temp'), text('js_dati_mancanti'));
  // A point left empty stays `null`: `deviationsOf` skips it, and the register shows a dash. One
  // measured point is enough for a check.
  const water: WaterTemperatures = { boiler: null, ritorno: null, fredda: null };
  // Looks at the filled fields only, and before any of them is converted to a number.
  if (isMistypedTemperature(...filled.map(fieldOf))) return;
  for (const point of filled) water[point] = typedNumber(fieldOf(point).value);

  // For example, boiler 55 and fredda 22 give two texts, ending in "(55°)" and "(22°)". The same
  // texts serve the warning and, joined by " | ", the saved note.
  const deviations = deviationsOf(water).map(({ says, value }) => `${text(says)} (${value}°)`);
  // Nothing has been written yet, so declining leaves no trace, and the form keeps its values.
  if (deviations.length && !(await confirmDeviations(deviations))) return;
  const esito = text(deviations.length ? 'js_non_conforme_leg' : 'js_conforme_leg');
  const note = deviations.join(' | ') || text('js_param_limiti');
  const saved = await saveForm('btn-save-leg-temp', {
    says: text('js_salvataggio'),
    write: () =>
      addEntry(
        store,
        { tipo: 'temperature', ...water, esito, note },
        { esito, macchinario: text('js_impianto_idrico'), azione: registerTextOf(water) },
      ),
  });
  if (saved) await showCustomAlert(text('js_ril_salvata_reg'), text('js_successo'));
}

const confirmDeviations = (deviations: string[]) =>
  showCustomConfirm(
    html`
      ${richText('js_att_rischio_leg')}${deviations.map((deviation) => html`<b>${deviation}</b><br />`)}
      ${richText('js_vuoi_registrare')}
    `,
    text('js_rischio_bio'),
  );
