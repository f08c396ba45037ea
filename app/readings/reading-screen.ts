/*
 * Builds the markup of the reading screen as templates that are created once, when the module
 * loads, and nested into one form. The form runs from the choice of equipment through the photo to
 * a result area that starts hidden, with the value, the pool and cycle panels, the correction and
 * the note. No state is kept here: events go to imported handlers, and nothing in these templates
 * removes a `hidden` class. Input events bubble, so typing a measured value first reaches
 * `judgeChangedValue` on the inner block and then `noteTouch` on the form.
 */
import { html } from 'lit-html';
import { label, spokenLabel } from '../shell/dictionary';
import { focusNextOnEnter } from '../shell/typing';
import { photoTaken, takePhoto } from './photo-reading';
import { judgeChangedValue, machineChosen, noteTouch, startAgain, unlockValue } from './reading-form';
import { handleSave } from './save-reading';
import './readings.css';

/**
 * The input is of type `text` with a decimal keypad, because a `number` input reports an empty
 * value for text it cannot parse, such as a half-typed number. The English placeholder is derived
 * from the Italian one: "Es. 0.3" becomes "E.g. 0.3". A placeholder without "Es." would stay
 * Italian, so such callers pass `english` themselves. The empty `small` gets its id from the
 * field: `res-spa-ph` has `hint-res-spa-ph`.
 */
const numberField = (
  id: string,
  caption: unknown,
  placeholder: string,
  english = placeholder.replace('Es.', 'E.g.'),
) => html`
  <label class="field">
    ${caption}
    <input
      id=${id}
      type="text"
      inputmode="decimal"
      autocomplete="off"
      placeholder=${placeholder}
      data-english-placeholder=${english}
    />
    <small id="hint-${id}"></small>
  </label>
`;

/**
 * These extra pool values sit outside `res-measure`, so typing here reaches `noteTouch` but not
 * `judgeChangedValue`; chlorine and pH, which are judged, are in `measuredValue`. Without the
 * `hidden` class the panel is still folded until the user opens it.
 */
const poolPanel = html`
  <details id="res-spa-panel" class="fold hidden">
    <summary>${label('ril_spa_chiusura')}</summary>
    <div class="stack">
      <p class="muted small">${label('ril_spa_chiusura_desc')}</p>
      <div class="fields">
        ${numberField('res-spa-cloro-comb', label('ril_spa_cloro_comb'), 'Es. 0.3')}
        ${numberField('res-spa-torbidita', label('ril_spa_torbidita'), 'Es. 0.5')}
        ${numberField('res-spa-reintegro', label('ril_spa_reintegro'), 'Contatore', 'Meter')}
        ${numberField('res-spa-bagnanti', label('ril_spa_bagnanti'), 'Stima', 'Estimate')}
      </div>
      <label class="switch">
        ${label('ril_spa_lavaggio')}
        <input id="res-spa-lavaggio" type="checkbox" />
      </label>
    </div>
  </details>
`;

/**
 * The option values are fixed Italian texts, while the visible captions come from `data-i18n`, so
 * the language shown does not change the value of the select. The select calls `judgeChangedValue`
 * itself because this panel lies outside `res-measure`. The browser preselects the first option,
 * and the probe switch starts checked. Enter in a text field submits a form by default, hence the
 * key handler on the product.
 */
const cyclePanel = html`
  <fieldset id="res-termico-panel" class="stack hidden">
    <legend>🔥 ${label('ril_termico_titolo')}</legend>
    <div class="fields">
      <label class="field">
        ${label('ril_termico_prodotto')}
        <input
          id="res-termico-prodotto"
          type="text"
          autocomplete="off"
          data-i18n-placeholder="ril_termico_ph_prodotto"
          @keydown=${focusNextOnEnter}
        />
      </label>
      <label class="field">
        ${label('ril_termico_tipo')}
        <select id="res-termico-tipo" @change=${judgeChangedValue}>
          <option value="Abbattimento +3°C" data-i18n="ril_termico_opt_abbat"></option>
          <option value="Surgelazione -18°C" data-i18n="ril_termico_opt_surg"></option>
          <option value="Cottura" data-i18n="ril_termico_opt_cott"></option>
          <option value="Pastorizzazione" data-i18n="ril_termico_opt_past"></option>
          <option value="Mantenimento / Sous-Vide" data-i18n="ril_termico_opt_sous"></option>
        </select>
        <small id="hint-res-termico-tipo"></small>
      </label>
      <div class="pair">
        ${numberField('res-termico-temp-start', label('ril_termico_temp_ini'), 'Es. 85')}
        ${numberField('res-termico-minuti', label('ril_termico_tempo'), 'Es. 90')}
      </div>
    </div>
    <label class="switch">
      ${label('ril_termico_sonda')}
      <input id="res-termico-sonda" type="checkbox" checked />
    </label>
  </fieldset>
`;

/**
 * The visible button and the hidden file input are separate: the button calls `takePhoto`, and a
 * chosen file arrives through `photoTaken`. The button starts disabled and without a caption. The
 * progress line is in the page from the start, though empty, because screen readers announce
 * changes to a status region that already exists.
 */
const photoArea = html`
  <div id="res-photo-area" class="stack">
    <p id="res-photo-hint" class="muted small" data-i18n="rilevazione_placeholder_cam"></p>
    <button id="btn-camera" type="button" class="btn btn-quiet" disabled @click=${takePhoto}></button>
    <input id="cameraInput" type="file" accept="image/*" capture="environment" hidden @change=${photoTaken} />
  </div>
  <img id="res-photo-preview" class="hidden" alt="Foto" data-i18n-label="js_lbl_foto" />
  <p id="res-time-line" class="muted small hidden">
    ${label('rilevazione_rif_temporale')}: <span id="res-time">--</span>
  </p>
  <p id="res-photo-progress" class="notice" role="status"></p>
  <p id="res-photo-error" class="notice bad hidden" role="alert"></p>
`;

/**
 * One listener on the wrapper serves the main value, chlorine and pH. A field moved out of this
 * element would no longer be judged while the user types. The main label needs `for`, since its
 * input stands beside it and not inside it.
 */
const measuredValue = html`
  <div id="res-measure" data-seen-while-typing @input=${judgeChangedValue}>
    <strong id="res-machine"></strong>
    <label for="res-temp-input"><span id="res-value-label"></span> <span id="res-value-limits"></span></label>
    <div class="measure-value">
      <input id="res-temp-input" type="text" inputmode="decimal" autocomplete="off" />
      <button
        id="btn-unlock-temp"
        type="button"
        class="btn btn-quiet btn-icon hidden"
        title="Sblocca"
        data-english-title="Unlock"
        @click=${unlockValue}
      >
        <span aria-hidden="true">🔓</span>
        <span class="unseen">${spokenLabel('Sblocca', 'Unlock')}</span>
      </button>
    </div>
    <p id="res-manual-notice" class="hidden">✍️ ${label('rilevazione_modifica_manuale_testo')}</p>
    <fieldset id="res-spa-values" class="hidden">
      <legend>🏊 ${label('ril_spa_titolo')}</legend>
      ${numberField('res-spa-cloro', label('ril_spa_cloro'), 'Es. 1.2')}
      ${numberField('res-spa-ph', label('ril_spa_ph'), 'Es. 7.2')}
    </fieldset>
    <p class="measure-status" role="status">
      ${label('rilevazione_stato_conformita')} <strong id="res-status">--</strong>
    </p>
  </div>
`;

/** The screen on which a reading is taken: the equipment, the photo of its display, the value and its judgement. */
export const readingScreen = html`
  <div class="reading">
    <ul id="machine-tiles" class="machines"></ul>
    <form id="reading-form" class="card stack" @submit=${handleSave} @input=${noteTouch}>
      <label class="field">
        ${label('rilevazione_seleziona_macchinario')}
        <select id="haccp-machine-select" data-kept @change=${machineChosen}></select>
      </label>
      ${photoArea}
      <div id="res-area" class="stack hidden">
        ${measuredValue} ${poolPanel} ${cyclePanel}
        <label id="res-correction-area" class="field notice bad hidden">
          <span>⚠️ ${label('rilevazione_azione_correttiva_testo')}</span>
          <select id="res-correction"></select>
        </label>
        <label class="field">
          ${label('rilevazione_note_op')}
          <input id="res-note" type="text" autocomplete="off" data-i18n-placeholder="rilevazione_placeholder_note" />
        </label>
        <button id="btn-save-haccp" type="submit" class="btn">${label('rilevazione_conferma_salva')}</button>
        <button type="button" class="btn btn-quiet" @click=${startAgain}>${label('rilevazione_riprova')}</button>
      </div>
    </form>
  </div>
`;
