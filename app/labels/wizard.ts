import { html, nothing } from 'lit-html';
import { storeNow } from '../ground/clock';
import { isUnknown } from '../ground/stored';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { expiryLabel, jobAt, type PhaseOption, type PrintJob } from './expiry-label';
import { labelJob } from './label-job';
import { pictureOf, printPages, withLabels } from './label-paper';
import { sendToLabelPrinter } from './label-printer';
import { masterLabels } from './label-record';
import { HOUR_FIELDS, type Hours, hoursText, phasesOf } from './phases';
import {
  closeWizard,
  outdatedNote,
  type PrintMethod,
  printControls,
  printQuantity,
  showInWizard,
} from './wizard-sheet';

let job: PrintJob | null = null;
export const currentPrintJob = () => job;

/** Like `askPhase`, for code outside our modules. Each duration is a separate parameter. */
export const startLabelWizard = (code: string, name: string, ...hours: (number | undefined)[]) =>
  askPhase(code, name, Object.fromEntries(HOUR_FIELDS.map((field, place) => [field, hours[place]])));

/** Asks which step in the kitchen the label is for, such as thawing, unless the product has only one. */
export function askPhase(code: string, name: string, hours: Hours) {
  const options = optionsFor(hours);
  const [only, ...others] = options;
  const { isCurrent } = masterLabels;
  if (!only) return void showCustomAlert(text('js_prod_non_conf'), text('js_attenzione'));
  if (!others.length) return showLabelQuantityStep(code, name, only);
  showInWizard(
    text('js_fase_operativa'),
    html`
      <p>${text('js_cosa_stai_facendo')} <b>${name}</b>?</p>
      ${options.map(
        (option) => html`
          <button type="button" class="tile label-phase" @click=${() => showLabelQuantityStep(code, name, option, isCurrent)}>
            <span>${option.icon}</span>
            <strong>${option.label}</strong>
            <span class="muted small">${text('js_lbl_scadenza_plus')} +${hoursText(option.hours)}h</span>
          </button>
        `,
      )}
    `,
  );
}

const optionsFor = (hours: Hours) =>
  phasesOf(hours).map(
    ({ id, icon, key, expiry, ready }): PhaseOption => ({
      id,
      icon,
      key,
      label: text(key),
      hours: hours[expiry]!,
      ...(ready && { ready: hours[ready] }),
    }),
  );

/**
 * Shows when the product expires if it is labelled now, and asks for the number of labels. `areCurrent`: whether the
 * shelf lives were up to date when they were read.
 */
export function showLabelQuantityStep(
  code: string,
  name: string,
  chosen: PhaseOption | string,
  areCurrent = masterLabels.isCurrent,
) {
  const option: PhaseOption = typeof chosen === 'string' ? JSON.parse(chosen) : chosen;
  if (isUnknown(option.hours) || isUnknown(option.ready)) return void tellUnreadable(name, option);
  job = jobAt(storeNow(), code, name, option);
  const { readyStr, expireStr } = job;
  showInWizard(
    `🖨️ ${text('js_impostazioni_stampa')}`,
    html`
      <div class="notice label-summary">
        <p><strong>${name}</strong> <span class="chip">${code}</span></p>
        <p>${option.icon} ${text('js_lbl_fase')} <b>${option.label}</b></p>
        ${readyStr && html`<p>⏳ ${text('js_lbl_pronto')} <b>${readyStr}</b></p>`}
        <p class="label-end">🚨 ${text('js_lbl_scadenza')} <b>${expireStr}</b></p>
      </div>
      ${areCurrent ? nothing : outdatedNote()}
      <input id="wizard-label-format" type="hidden" value="50x30" />
      ${printControls(executePrintJob, 'OPPURE')}
    `,
  );
}

const tellUnreadable = (name: string, { label }: PhaseOption) =>
  showCustomAlert(
    spoken(
      html`Non si può leggere quanto dura <b>${name}</b> (${label}). Correggi le ore nella configurazione delle etichette.`,
      html`The shelf life of <b>${name}</b> (${label}) cannot be read. Correct its hours in the label settings.`,
    ),
    text('js_attenzione'),
  );

/** Size of the printed picture in dots, eight per mm. The picture is slightly lower than the label. */
const DOTS = { width: 384, height: 236, scale: 1 };

/** Prints the labels that the wizard has prepared. */
export async function executePrintJob(way: PrintMethod) {
  if (!job) return;
  const quantity = printQuantity();
  closeWizard();
  try {
    if (way === 'PC') return await printPages(Array(quantity).fill(expiryLabel(job)));
    const picture = await withLabels([expiryLabel(job, true)], ([label]) => pictureOf(label!, DOTS));
    const advice = spoken('. Controlla che sia accesa.', '. Check that it is switched on.');
    await sendToLabelPrinter(labelJob(picture, quantity), advice);
  } catch (error) {
    const what = spoken('Errore di elaborazione: ', 'The labels could not be printed: ');
    await showFailure(what, error, spoken('Errore Critico', 'Critical Error'), '❌');
  }
}
