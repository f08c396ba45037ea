import { html, nothing } from 'lit-html';
import { fileAddress } from '../ground/files';
import { dateText } from '../shell/dates';
import { linguaAttuale, spoken, text } from '../shell/dictionary';
import { sheets } from './catalogue';
import { entryIn, tracesFor } from './eu-allergens';
import type { Part } from './recipe-parts';
import type { AllergenSheet, Component } from './sheet-record';
import { categoryIcon } from './sheet-texts';
import { staffWarnings } from './undeclared-note';

/** Shows the texts of an allergen sheet. `isUpdated`: the sheet is newer than the store's copy. */
export const sheetPage = (sheet: AllergenSheet, parts: Part[], isUpdated: boolean) => html`
  <article class="alg-sheet stack">
    ${isUpdated ? html`<p class="notice warn"><strong>⚠️ ${text('js_alg_att_aggiornata')}</strong></p>` : nothing}
    <header>
      <p class="alg-sheet-kind">${text('js_alg_titolo_doc')}</p>
      <h3>${sheet.nome}</h3>
      ${dateOf(sheet)}
    </header>
    <section>
      <h4>${text('js_alg_elenco_ingr')}</h4>
      <p>${sheet.ingredienti || html`<em>${text('js_alg_no_ingr_testo')}</em>`}</p>
    </section>
    ${parts.length ? partList(sheet, parts) : nothing}
    <section>
      <h4>${text('js_alg_contenuti')}</h4>
      ${allergensOf(sheet)}
    </section>
    ${
      sheet.tracce
        ? html`<p class="notice warn"><strong>⚠️ ${text('js_alg_puo_contenere')}</strong> ${tracesFor(linguaAttuale, sheet.tracce)}</p>`
        : nothing
    }
    ${
      sheet.stati_lavorazione?.length
        ? html`
            <div class="notice">
              <strong>❄️ ${text('js_alg_note_lavorazione')}</strong>
              ${sheet.stati_lavorazione.map((sentence) => html`<p>- ${sentence}</p>`)}
            </div>
          `
        : nothing
    }
    <footer class="muted small">${text('js_alg_footer')}</footer>
  </article>
`;

function dateOf({ timestamp_modifica: saved, timestamp_creazione: created }: AllergenSheet) {
  const date = saved ?? created;
  if (!date) return nothing;
  const caption = text(saved ? 'js_alg_ultimo_agg' : 'js_alg_creata_il');
  return html`<p class="muted small">${caption} <strong>${dateText(date)}</strong></p>`;
}

function allergensOf(sheet: AllergenSheet) {
  const { allergeni_list: entries = [], is_digital } = sheet;
  const warning = staffWarnings(sheet);
  if (entries.length)
    return html`<ul class="alg-pills">${entries.map((entry) => html`<li>${entryIn(linguaAttuale, entry)}</li>`)}</ul> ${warning}`;
  if (warning !== nothing) return warning;
  if (is_digital) return html`<p class="notice ok">✅ ${text('js_nessun_allergene')}</p>`;
  // The allergens were in the sheet's file, which is missing.
  return html`
    <p class="notice bad">
      ⚠️ ${text('js_nessun_allergene')}
      <strong>
        ${spoken(
          'Il file di questa scheda manca: chiedi al responsabile prima di servire chi è allergico.',
          'The file of this sheet is missing: ask the manager before you serve anybody with an allergy.',
        )}
      </strong>
    </p>
  `;
}

const partList = ({ categoria }: AllergenSheet, parts: Part[]) => html`
  <section>
    <h4>
      📋
      ${
        categoria === 'Menù Completo'
          ? 'Struttura e Piatti inclusi in questo Menù:'
          : 'Materie Prime utilizzate (Distinta Base ERP):'
      }
    </h4>
    <ul class="alg-parts">
      ${parts.map(
        (part) => html`
          <li>
            ${partLine(part, html`<strong>${part.nome}</strong>`)}
            ${part.parts.length ? html`<ul>${part.parts.map((inner) => html`<li>${partLine(inner, inner.nome, '↳ ')}</li>`)}</ul>` : nothing}
          </li>
        `,
      )}
    </ul>
  </section>
`;

const partLine = ({ id, categoria }: Component, name: unknown, before = '') => html`
  <p><span>${before}${categoryIcon(categoria)} ${name} ${fileOf(id)}</span> <small>${categoria.toUpperCase()}</small></p>
`;

/** Links the file of an ingredient, if its sheet is only a file: staff must read its allergens there. */
function fileOf(id: string) {
  const sheet = sheets.records.find((one) => one.id === id);
  const address = sheet?.is_digital ? undefined : fileAddress(sheet?.file_url);
  return address
    ? html`<a class="btn btn-quiet" href=${address} target="_blank" rel="noopener">${text('js_apri_documento')}</a>`
    : nothing;
}
