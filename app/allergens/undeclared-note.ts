import { html, nothing } from 'lit-html';
import { linguaAttuale, spoken } from '../shell/dictionary';
import { sheets, sheetsById } from './catalogue';
import { entryIn, tracesFor } from './eu-allergens';
import { undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

/**
 * Returns the warnings about a sheet. `known`: undeclared allergens or traces. `unknown`: reasons why there may be
 * more.
 */
export function warningsOf(sheet: AllergenSheet, byId = sheetsById(), language = linguaAttuale) {
  const inLanguage = (italian: string, english: string) => (language === 'en' ? english : italian);
  const { allergens, traces, files, unclear } = undeclared(sheet, byId);
  const known: [words: string, names: string[]][] = [
    [
      inLanguage('Non dichiarati, ma presenti negli ingredienti:', 'Not declared, but in its ingredients:'),
      allergens.map((allergen) => entryIn(language, allergen.name)),
    ],
    [
      inLanguage('Tracce negli ingredienti, non dichiarate:', 'Traces in its ingredients, not declared:'),
      traces.map((trace) => tracesFor(language, trace)),
    ],
  ];
  const unknown: typeof known = [
    [
      inLanguage(
        'Ingredienti di cui c’è solo il file (leggi lì i loro allergeni):',
        'Ingredients that are only a file (read their allergens there):',
      ),
      files,
    ],
    [
      inLanguage(
        'Ingredienti di cui qui non si conoscono tutti gli allergeni:',
        'Ingredients whose allergens are not all known here:',
      ),
      unclear,
    ],
  ];
  const awaited: (typeof known)[number] = [
    inLanguage(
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

const note = (look: string, lines: ReturnType<typeof warningsOf>['known']) =>
  lines.length
    ? html`
        <div class="notice ${look} small">
          ${lines.map(([words, names]) => html`<p>⚠️ ${words} <strong>${names.join(', ')}</strong></p>`)}
        </div>
      `
    : nothing;

/** Warns head office of undeclared allergens. There may be more, since not every ingredient is recognised. */
export function undeclaredNote(sheet: AllergenSheet, byId = sheetsById()) {
  const { known } = warningsOf(sheet, byId);
  const more = spoken(
    'Controlla anche gli altri allergeni: non tutti gli ingredienti vengono riconosciuti.',
    'Check the other allergens too: not every ingredient is recognised.',
  );
  return note('bad', known.length ? [...known, [more, []]] : known);
}

/**
 * Whether a sheet lists no allergens, and there is no warning about missing or unknown ones. Always `false` if the
 * sheet is only an uploaded file.
 */
export function hasNoAllergens(sheet: AllergenSheet, byId = sheetsById()) {
  const { known, unknown } = warningsOf(sheet, byId);
  return sheet.is_digital && !sheet.allergeni_list?.length && !known.length && !unknown.length;
}

/** Returns the warnings on an allergen sheet: undeclared allergens, and ingredients that may contain others. */
export function staffWarnings(sheet: AllergenSheet) {
  const { known, unknown } = warningsOf(sheet);
  return known.length + unknown.length ? html`${note('bad', known)} ${note('warn', unknown)}` : nothing;
}
