import { html, render } from 'lit-html';
import { typedBulk } from '../ground/numbers';
import { element, emptyFields, field, refill } from '../ground/page';
import { openStore, perStore, stay } from '../ground/state';
import { isUnknown } from '../ground/stored';
import { showCustomAlert, showFailure, showPassingAlert } from '../shell/dialogs';
import { label, richText, text } from '../shell/dictionary';
import { isMistypedBulk } from '../shell/mistyped';
import { saveForm } from '../shell/saving';
import { focusNextOnEnter } from '../shell/typing';
import { gauge } from './gauge';
import { followNames } from './name-list-record';
import { type Drum, type Drums, filledUp, fillOf, inTenths, levelText, roomInDrum } from './oil';
import { LOCAL_OLIO_LOGS_DATA, loadMovements, movementList } from './oil-movements';
import { collectOil, followDrums, readFryers, storeFormCopy, transferOil } from './oil-record';
import { screenHead, showLoading } from './screen-head';
import { inOrder } from './stock';

/** The open store's drums of used oil, by their names. */
export const OPERATOR_OLIO_FUSTI = perStore<Drums>(() => ({}));

const litresField = (id: string, caption: unknown) => html`
  <label class="field">
    ${caption}
    <input id=${id} type="text" autocomplete="off" inputmode="decimal" data-i18n-placeholder="smaltimento_ph_lt" />
  </label>
`;

const transferForm = html`
  <form class="card stack" novalidate @submit=${saveOlioTravaso}>
    <h2>🍟 ${label('smaltimento_svuotamento_testo')}</h2>
    <label class="field">
      ${label('smaltimento_sorgente')}
      <select id="olio-frig"></select>
    </label>
    <label class="field">
      ${label('smaltimento_destinazione')}
      <select id="olio-fusto"></select>
    </label>
    ${litresField('olio-litri', label('smaltimento_litri_versati'))}
    <button id="btn-olio-travaso" type="submit" class="btn">${label('smaltimento_btn_sversa')}</button>
  </form>
`;

const pickUpForm = html`
  <form class="card stack" novalidate @submit=${saveOlioRitiro}>
    <h2>🚚 ${label('smaltimento_ritiro_testo')}</h2>
    <label class="field">
      ${label('smaltimento_fusto_svuotato')}
      <select id="olio-ritiro-fusto" @change=${updateRitiroMaxLitri}></select>
    </label>
    <label class="field">
      ${label('smaltimento_ditta_incaricata')}
      <select id="olio-ritiro-ditta"></select>
    </label>
    <div class="pair">
      ${litresField('olio-ritiro-litri', label('smaltimento_litri_ritirati'))}
      <label class="field">
        ${label('smaltimento_num_fir')}
        <input id="olio-fir" type="text" autocomplete="off" data-i18n-placeholder="smaltimento_ph_codice_fir" @keydown=${focusNextOnEnter} />
      </label>
    </div>
    <label class="field">
      ${label('smaltimento_allega_fir')}
      <input id="olio-fir-file" type="file" accept="image/*,application/pdf" />
    </label>
    <button id="btn-olio-ritiro" type="submit" class="btn">${label('smaltimento_btn_registra_ritiro')}</button>
  </form>
`;

/** Where used oil goes: from the fryer into a drum, and from there to a licensed firm. */
export const oilScreen = html`
  ${screenHead(label('smaltimento_sottotitolo'), label('smaltimento_aggiorna_testo'), initSmaltimentoUI)}
  <div class="stack">
    <div id="olio-tanks" class="tiles"></div>
    <div class="oil-forms">${transferForm} ${pickUpForm}</div>
    ${movementList}
  </div>
`;

/** Fills the selects, and listens to the oil drums and to the log of used oil. */
export async function initSmaltimentoUI() {
  const store = openStore();
  if (!store) return;
  if (!Object.keys(OPERATOR_OLIO_FUSTI.value).length)
    showLoading('olio-tanks', 'smaltimento_caricamento_cisterne');
  if (!LOCAL_OLIO_LOGS_DATA.value.length) showLoading('olio-movements', 'smaltimento_caricamento_movimenti');
  // Update the suggested litres unless the user has changed them: the drum may be fuller by now.
  if (field('olio-ritiro-litri').value === offeredLitres) updateRitiroMaxLitri();
  followDrums('unsubOlioTanksOp', store, (drums) => {
    OPERATOR_OLIO_FUSTI.value = drums;
    offerDrums(drums);
    renderOlioTanks(drums);
  });
  if (!field('olio-ritiro-ditta').value)
    refill('olio-ritiro-ditta', [['', text('js_olio_caricamento_ditte')]]);
  followNames('unsubOlioDitteOp', store, 'olio_config/ditte', (firms) =>
    refill('olio-ritiro-ditta', [
      ['', text('js_olio_sel_ditta')],
      ...firms.map((name) => [name, name] as const),
    ]),
  );
  loadMovements(store);
  await offerFryers(store);
}

async function offerFryers(store: string) {
  const mine = stay;
  if (!field('olio-frig').value) refill('olio-frig', [['', text('js_olio_caricamento_frig')]]);
  const offer = (first: string, fryers: string[] = []) =>
    mine === stay &&
    refill('olio-frig', [['', first], ...fryers.map((name) => [name, `🍟 ${name}`] as const)]);
  try {
    const fryers = await readFryers(store);
    offer(text(fryers.length ? 'js_olio_sel_frig' : 'js_olio_no_frig'), fryers);
  } catch (error) {
    console.warn(error);
    offer(text('js_olio_err_frig'));
  }
}

function offerDrums(drums: Drums) {
  const choices = inOrder(drums).map(([name, drum]): [string, string] => [
    name,
    `${name} (${text('js_olio_attuali')} ${levelText(drum)}/${drum.max_litri}${text('js_olio_lt')})`,
  ]);
  for (const id of ['olio-fusto', 'olio-ritiro-fusto'])
    refill(id, [['', text('js_olio_sel_fusto')], ...choices]);
}

/** Shows how full each drum is. */
export const renderOlioTanks = (drums: Drums) =>
  render(
    Object.keys(drums).length
      ? inOrder(drums).map(tank)
      : html`<p class="empty">${text('js_olio_no_fusti_conf_op')}</p>`,
    element('olio-tanks')!,
  );

function tank([name, drum]: [string, Drum]) {
  const { filled, tone } = fillOf(drum);
  return html`
    <article class="card">
      ${gauge(`🛢️ ${name}`, `${levelText(drum)} / ${drum.max_litri} ${text('js_olio_lt')}`, filled, tone)}
    </article>
  `;
}

/** The typed litres, or 0. */
const typedLitres = (id: string) => typedBulk(field(id).value) ?? 0;

/** Records that a fryer was emptied into a drum. */
export async function saveOlioTravaso() {
  if (isMistypedBulk('olio-litri')) return;
  const store = openStore();
  const transfer = {
    fryer: field('olio-frig').value,
    drum: field('olio-fusto').value,
    litres: inTenths(typedLitres('olio-litri')),
  };
  const { fryer, drum: dest, litres: qty } = transfer;
  if (!store || !fryer || !dest || !(qty > 0))
    return showCustomAlert(text('js_olio_err_campi_travaso'), text('js_dati_mancanti'), '⚠️');
  const drum = OPERATOR_OLIO_FUSTI.value[dest];
  if (!drum) return showCustomAlert(text('js_olio_err_fusto_non_trovato'), text('js_errore'), '❌');
  if (filledUp(drum, qty) === null) {
    const full = richText('js_olio_err_fusto_pieno', { qty, dest, residuo: Math.max(0, roomInDrum(drum)) });
    return showCustomAlert(full, text('js_olio_titolo_fusto_pieno'), '⛔');
  }
  const saved = await saveForm('btn-olio-travaso', {
    says: `⏳ ${text('js_olio_lavorazione')}`,
    write: () => transferOil(store, transfer),
    empty: emptyFields,
    failed: (error) => showFailure(text('js_olio_err_travaso'), error, text('js_errore'), '❌'),
  });
  if (!saved) return;
  const done = html`✅ ${richText('js_olio_travaso_ok', { qty, dest })}`;
  await showCustomAlert(done, text('js_olio_titolo_travaso_ok'), '🍟');
}

/** The last suggested number of litres. If the field contains another number, the user has typed it. */
let offeredLitres = '';

/** Suggests all the oil in the drum, since the collecting firm usually empties it. */
export function updateRitiroMaxLitri() {
  const drum = OPERATOR_OLIO_FUSTI.value[field('olio-ritiro-fusto').value];
  offeredLitres = drum && !isUnknown(drum.litri_attuali) ? String(drum.litri_attuali) : '';
  field('olio-ritiro-litri').value = offeredLitres;
}

/** Records that a firm has collected oil, with the number of the form that travels with it. */
export async function saveOlioRitiro() {
  if (isMistypedBulk('olio-ritiro-litri')) return;
  const store = openStore();
  const pickUp = {
    drum: field('olio-ritiro-fusto').value,
    firm: field('olio-ritiro-ditta').value,
    // Do not round the litres: they must match the form of the firm that collects the oil.
    litres: typedLitres('olio-ritiro-litri'),
    form: field('olio-fir').value.trim(),
  };
  if (!store || !pickUp.drum || !pickUp.firm || !pickUp.form || !(pickUp.litres > 0))
    return showCustomAlert(text('js_olio_err_campi_ritiro'), text('js_dati_mancanti'), '⚠️');
  const file = field('olio-fir-file').files?.[0];
  const saved = await saveForm('btn-olio-ritiro', {
    says: `⏳ ${text('js_olio_archiviazione')}`,
    prepare: () => storeFormCopy(store, file),
    write: (copy) => collectOil(store, pickUp, copy),
    empty: emptyFields,
    failed: (error) => showFailure(text('js_olio_err_fir'), error, text('js_errore'), '❌'),
  });
  if (!saved) return;
  await showPassingAlert(html`✅ ${richText('js_olio_ritiro_ok')}`, text('js_olio_titolo_ritiro_ok'), '🚚');
}
