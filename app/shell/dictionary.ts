import { html } from 'lit-html';
import type { Language } from '../ground/state';
import type italian from '../translation/it.json';

/** A key of the dictionary. The compiler reports a misspelt one. */
export type TextKey = keyof typeof italian;

type Table = Readonly<Record<string, string | readonly string[]>>;

/**
 * A text of the dictionary, which may contain markup. Dialogs refuse plain strings: to add values, use a template,
 * which escapes them.
 */
export type Text = string & { readonly fromDictionary: true };

/** Values for the placeholders of a text: a list for `{0}` and `{1}`, an object for `{name}`. */
type Values = readonly unknown[] | Readonly<Record<string, unknown>>;

/** The texts of each language, by key. Empty for a language whose texts have not been loaded. */
export const traduzioni: Record<Language, Table> = { it: {}, en: {} };

/** The language of the interface. */
export let linguaAttuale: Language = 'it';

export function setLanguage(code: Language) {
  linguaAttuale = code;
}

const loaders: Record<Language, () => Promise<{ default: Table }>> = {
  it: () => import('../translation/it.json'),
  en: () => import('../translation/en.json'),
};

/** Loads the texts of one language, unless they are there already. */
export async function loadTable(code: Language) {
  if (!hasTexts(code)) traduzioni[code] = (await loaders[code]()).default;
}

export const loadAllTables = () => Promise.all([loadTable('it'), loadTable('en')]);

const hasTexts = (code: Language) => Object.keys(traduzioni[code]).length > 0;

/** The text under a key in the language of the interface. */
export const text = (key: TextKey) => (traduzioni[linguaAttuale][key] ?? '') as Text;

/** Chooses the text in the current language, for texts without a dictionary key. */
export const spoken = <T>(italian: T, english: T) => (linguaAttuale === 'en' ? english : italian);

/**
 * Shows a dictionary text in markup that is drawn only once. When the user switches the language, the text is replaced.
 */
export const label = (key: TextKey) => html`<span data-i18n=${key}></span>`;

/**
 * Like `label`, for a text that is not in the dictionary. The element has the text in both languages, and CSS hides
 * one.
 */
export const spokenLabel = (italian: string, english: string) =>
  html`<span class="in-italian">${italian}</span><span class="in-english">${english}</span>`;

const PLACEHOLDER = /\{(\w+)\}/;

/** Returns a dictionary text as a string, with its placeholders filled. */
export const filledText = (key: TextKey, values: Values) => fill(text(key), values);

/** Fills each placeholder of a text once: braces inside a value stay as they are. */
export const fill = (pattern: string, values: Values) =>
  pattern
    .split(PLACEHOLDER)
    .map((part, index) => (index % 2 ? String(placeholderValue(values, part)) : part))
    .join('');

/**
 * Returns a text with its markup and line breaks as a template. Its placeholders accept anything that a template can
 * show. Markup in a string has no effect.
 */
export function richText(key: TextKey, values: Values = {}) {
  const { strings, names } = templateOf(text(key));
  return html(strings, ...names.map((name) => placeholderValue(values, name)));
}

const placeholderValue = (values: Values, name: string) =>
  name in values ? (values as Record<string, unknown>)[name] : `{${name}}`;

const templates = new Map<string, { strings: TemplateStringsArray; names: string[] }>();

/** Splits a text at its placeholders. Cached: lit-html recognises a template by its array of strings. */
function templateOf(pattern: string) {
  let template = templates.get(pattern);
  if (!template) {
    const parts = pattern.replaceAll('\n', '<br>').split(PLACEHOLDER);
    const fixed = parts.filter((_, index) => index % 2 === 0);
    const names = parts.filter((_, index) => index % 2 === 1);
    template = { strings: Object.assign(fixed, { raw: fixed }), names };
    templates.set(pattern, template);
  }
  return template;
}
