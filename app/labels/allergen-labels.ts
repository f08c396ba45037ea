import { html, nothing, type TemplateResult } from 'lit-html';
import { sheetsById } from '../allergens/catalogue';
import { entryIn, tracesFor, withoutIcon } from '../allergens/eu-allergens';
import { undeclared } from '../allergens/recipe';
import type { AllergenSheet } from '../allergens/sheet-record';
import { state, workingStore } from '../ground/state';
import { text } from '../shell/dictionary';
import { operator } from './expiry-label';
import { batchCode, HOUR, shortDate, shortDateAndTime } from './label-date';

/** The texts on the three allergen labels of a product. */
export interface AllergenPrintJob {
  nomeProdotto: string;
  ingredienti: string;
  allergeniStr: string;
  tracceStr: string;
  statiLavorazione: string[];
  lottoStr: string;
  /** When the cooked product expires. Empty if its shelf life after cooking is unknown. */
  scadenzaStr: string;
  dataStampa: string;
  operatore: string;
}

/** Returns the texts for the labels, with the ingredients' allergens, since staff see only the label. */
export function allergenJobAt(now: Date, sheet: AllergenSheet, hours = 0): AllergenPrintJob {
  const unsaid = undeclared(sheet, sheetsById());
  const language = state.COMPANY_LEGAL_LANG;
  const toCheck = language === 'en' ? 'to be checked' : 'da verificare';
  const onPaper = (entries: string) =>
    entries
      .split(', ')
      .map((one) => withoutIcon(one) || one)
      .join(', ');
  const unknown = [
    ...unsaid.files.map((name) =>
      language === 'en' ? `see the sheet of ${name}` : `vedi la scheda di ${name}`,
    ),
    ...unsaid.unclear.map((name) => `${toCheck}: ${name}`),
  ];
  const declared = [...(sheet.allergeni_list ?? []), ...unsaid.allergens.map(({ name }) => name)];
  const allergens = [...declared.map((entry) => onPaper(entryIn(language, entry))), ...unknown];
  const traces = [sheet.tracce ?? '', ...unsaid.traces].map((typed) => {
    const said = tracesFor(language, typed);
    return said === typed ? typed : onPaper(said);
  });
  // If some ingredients' allergens are unknown, so are their traces.
  if (unknown.length) traces.push(toCheck);
  return {
    nomeProdotto: sheet.nome.toUpperCase(),
    ingredienti: sheet.ingredienti || text('alg_nessun_ingrediente'),
    allergeniStr: allergens.join(', ').toUpperCase() || text('alg_nessun_allergene'),
    tracceStr: traces.filter(Boolean).join(', ').toUpperCase(),
    statiLavorazione: sheet.stati_lavorazione ?? [],
    lottoStr: batchCode(now),
    scadenzaStr: hours > 0 ? shortDateAndTime(new Date(now.getTime() + hours * HOUR)) : '',
    dataStampa: shortDate(now),
    operatore: operator(10),
  };
}

/** Three labels: the ingredients, the allergens, and the processing notes with batch and expiry date. */
export const allergenLabels = (job: AllergenPrintJob): TemplateResult[] => [
  page(
    job,
    html`
      <h2 class="about">${text('alg_lbl_ingredienti')}</h2>
      <p class="rest" data-smallest="5.5">${job.ingredienti}</p>
    `,
    `${text('alg_lbl_loc')} ${(workingStore() ?? '').slice(0, 18)}`,
    1,
  ),
  page(
    job,
    html`
      <div class="rest" data-smallest="4">
        <p class="framed"><u>${text('alg_lbl_allergeni')}</u><br /><span class="cuttable">${job.allergeniStr}</span></p>
        <h2 class="about">${text('alg_lbl_tracce')}</h2>
        <p class="cuttable">${job.tracceStr || text('alg_nessuna_traccia')}</p>
      </div>
    `,
    `${text('alg_lbl_op')} ${job.operatore}`,
    2,
  ),
  page(
    job,
    html`
      ${
        job.statiLavorazione.length
          ? html`
          <div class="rest" data-smallest="4">
            <b>${text('alg_lbl_stati')}</b>
            ${job.statiLavorazione.map((state) => html`<p class="cuttable">• ${state.toUpperCase()}</p>`)}
          </div>
        `
          : nothing
      }
      <p class="batch">${text('alg_lbl_lotto')} ${job.lottoStr}</p>
      ${job.scadenzaStr && html`<p class="framed until">${text('alg_lbl_scadenza_pdf')} ${job.scadenzaStr}</p>`}
    `,
    `${text('alg_lbl_data')} ${job.dataStampa}`,
    3,
  ),
];

const page = (
  { nomeProdotto }: AllergenPrintJob,
  content: TemplateResult,
  note: string,
  number: number,
) => html`
  <article class="label sheet">
    <h1 class="name" data-smallest="7">${nomeProdotto}</h1>
    ${content}
    <footer class="ends"><span>${note}</span> <span>(${number}/3)</span></footer>
  </article>
`;
