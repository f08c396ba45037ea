import { html } from 'lit-html';
import { offeredSheets, sheets } from '../allergens/catalogue';
import { isRawMaterial } from '../allergens/recipe';
import type { AllergenSheet } from '../allergens/sheet-record';
import { element, field, isDisplayed, refill } from '../ground/page';
import type { Listed } from '../ground/reading';
import { holds } from '../ground/search';
import { spoken } from '../shell/dictionary';

type ListedSheet = Listed<AllergenSheet>;

/** Texts of a selection list, and which allergen sheets it offers. */
interface ListOptions {
  loading: string;
  /** Shown if the catalogue is empty. */
  none: string;
  first: string;
  offers: (sheet: ListedSheet) => boolean;
  /** The text to show if the catalogue has allergen sheets, but `offers` accepts none of them for this dropdown. */
  noneOfThese?: string;
  option: (sheet: ListedSheet) => string;
}

export const readingFailed = () => spoken('Errore di caricamento DB', 'The catalogue could not be read');

export const nameOf = ({ nome, id }: { nome?: string; id: string }) => nome || id;

/** The allergen sheets whose names contain the search text. */
export const filterByName = <T extends { nome?: string; id: string }>(listed: readonly T[], wanted: string) =>
  listed.filter((sheet) => holds(nameOf(sheet), wanted.trim()));

/**
 * A search field and a `<select>` for the allergen sheets of the catalogue, of which there may be thousands. If only
 * one matches the search, it is selected.
 */
export function catalogueChoice(id: string, [caption, english]: [string, string], texts: () => ListOptions) {
  const search = `${id}-search`;
  const showOnly = (message: string) => refill(id, [['', message]]);

  function draw() {
    const says = texts();
    if (!sheets.isRead) return showOnly(sheets.hasFailed ? readingFailed() : says.loading);
    if (!sheets.records.length) return showOnly(says.none);
    if (says.noneOfThese && !sheets.records.some(says.offers)) return showOnly(says.noneOfThese);
    const wanted = field(search).value;
    const found = filterByName(offeredSheets().filter(says.offers), wanted);
    const single = wanted.trim() && found.length === 1 ? found[0]!.id : undefined;
    refill(id, [['', says.first], ...found.map((sheet) => [sheet.id, says.option(sheet)] as const)], single);
  }
  sheets.whenChanged(() => isDisplayed(id) && draw());

  return {
    fields: html`
      <input
        id=${search}
        type="search"
        autocomplete="off"
        enterkeyhint="next"
        aria-label="Cerca: ${caption}"
        data-english-aria-label="Search: ${english}"
        placeholder="🔍 Cerca..."
        data-english-placeholder="🔍 Search..."
        @input=${draw}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key !== 'Enter' || event.isComposing) return;
          // The Enter key moves the focus to the price field, and must not send the form.
          event.preventDefault();
          element(id)!.closest('form')!.querySelector<HTMLElement>('[inputmode="decimal"]')!.focus();
        }}
      />
      <select id=${id} aria-label=${caption} data-english-aria-label=${english}></select>
    `,
    /** Clears the search, and starts to read the catalogue if the page has not read it yet. */
    open() {
      field(search).value = '';
      showOnly(texts().loading);
      draw();
      sheets.follow().catch(console.warn);
    },
    /** Updates the list of sheets that match the search. Call this after emptying the form. */
    draw,
    chosen: () => offeredSheets().find((sheet) => sheet.id === field(id).value),
  };
}

export const rawMaterials = () => offeredSheets().filter(isRawMaterial);
