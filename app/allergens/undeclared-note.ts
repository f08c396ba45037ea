import { html, nothing } from 'lit-html';
import { linguaAttuale, spoken } from '../shell/dictionary';
import { sheets, sheetsById } from './catalogue';
import { entryIn, tracesFor } from './eu-allergens';
import { undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

/** What a sheet keeps quiet about, each with the words before it: on the screen and on paper. */
export function unsaid(sheet: AllergenSheet, byId = sheetsById(), language = linguaAttuale) {
  const said = (italian: string, english: string) => (language === 'en' ? english : italian);
  const { allergens, traces, files, unclear } = undeclared(sheet, byId);
  const known: [words: string, names: string[]][] = [
    [
      said('Non dichiarati, ma presenti negli ingredienti:', 'Not declared, but in its ingredients:'),
      allergens.map((allergen) => entryIn(language, allergen.name)),
    ],
    [
      said('Tracce negli ingredienti, non dichiarate:', 'Traces in its ingredients, not declared:'),
      traces.map((trace) => tracesFor(language, trace)),
    ],
  ];
  const unknown: typeof known = [
    [
      said(
        'Ingredienti di cui c’è solo il file (leggi lì i loro allergeni):',
        'Ingredients that are only a file (read their allergens there):',
      ),
      files,
    ],
    [
      said(
        'Ingredienti di cui qui non si conoscono tutti gli allergeni:',
        'Ingredients whose allergens are not all known here:',
      ),
      unclear,
    ],
  ];
  const awaited: (typeof known)[number] = [
    said(
      'Le ultime modifiche delle schede non sono ancora arrivate: qui possono mancare degli allergeni.',
      'The latest changes of the sheets have not arrived yet: allergens may be missing here.',
    ),
    [],
  ];
  const has = ([, names]: (typeof known)[number]) => names.length > 0;
  return {
    known: known.filter(has),
    unknown: [...unknown.filter(has), ...(sheets.isCurrent ? [] : [awaited])],
  };
}

const note = (look: string, lines: ReturnType<typeof unsaid>['known']) =>
  lines.length
    ? html`
        <div class="notice ${look} small">
          ${lines.map(([words, names]) => html`<p>⚠️ ${words} <strong>${names.join(', ')}</strong></p>`)}
        </div>
      `
    : nothing;

/** Warns head office of what a sheet keeps quiet about, and that there may be more: flour is no word for gluten here. */
export function undeclaredNote(sheet: AllergenSheet, byId = sheetsById()) {
  const { known } = unsaid(sheet, byId);
  const more = spoken(
    'Controlla anche gli altri allergeni: non tutti gli ingredienti vengono riconosciuti.',
    'Check the other allergens too: not every ingredient is recognised.',
  );
  return note('bad', known.length ? [...known, [more, []]] : known);
}

/** Whether a sheet has no allergens as far as anybody can say: an ingredient that is only a file may have some. */
export function hasNone(sheet: AllergenSheet, byId = sheetsById()) {
  const { known, unknown } = unsaid(sheet, byId);
  return sheet.is_digital && !sheet.allergeni_list?.length && !known.length && !unknown.length;
}

/** Warns whoever trusts a sheet, also of what nobody but the reader of a file knows, or nobody yet. */
export function trustNote(sheet: AllergenSheet) {
  const { known, unknown } = unsaid(sheet);
  return known.length + unknown.length ? html`${note('bad', known)} ${note('warn', unknown)}` : nothing;
}
