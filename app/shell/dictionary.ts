import { html } from 'lit-html';
import type { Language } from '../ground/state';
import type italian from '../translation/it.json';

/** A key of the dictionary: a misspelt one is an error of the build. */
export type TextKey = keyof typeof italian;

type Table = Readonly<Record<string, string | readonly string[]>>;

/**
 * A text of the dictionary. It may hold markup and is safe to show as such; joined with anything else it
 * becomes a plain string, which the dialogs do not take: values go into a template, which escapes them.
 */
export type Text = string & { readonly fromDictionary: true };

/** What goes into the braces of a text: a list for `{0}` and `{1}`, an object for `{name}`. */
type Values = readonly unknown[] | Readonly<Record<string, unknown>>;

/** The texts of both languages, by key. A table is empty until it has been loaded. */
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

/** Brings in the texts of one language; at once when they are there already. */
export async function loadTable(code: Language) {
  if (!hasTexts(code)) traduzioni[code] = (await loaders[code]()).default;
}

/** Brings in both languages. */
export const loadAllTables = () => Promise.all([loadTable('it'), loadTable('en')]);

const hasTexts = (code: Language) => Object.keys(traduzioni[code]).length > 0;

/** The text under a key in the language of the interface. */
export const text = (key: TextKey) => (traduzioni[linguaAttuale][key] ?? '') as Text;

/** A text that has no key of its own and stands, in both languages, at its point of use. */
export const spoken = <T>(italian: T, english: T) => (linguaAttuale === 'en' ? english : italian);

/** A text in markup that is drawn once: it follows when the interface changes its language. */
export const label = (key: TextKey) => html`<span data-i18n=${key}></span>`;

/** The same for a text without a key: both languages stand there, and the page shows its own. */
export const spokenLabel = (italian: string, english: string) =>
  html`<span class="in-italian">${italian}</span><span class="in-english">${english}</span>`;

const PLACEHOLDER = /\{(\w+)\}/;

/** A text as plain text, with its placeholders filled. */
export const filledText = (key: TextKey, values: Values) => fill(text(key), values);

/** Fills each placeholder of a text once: braces inside a value stay as they are. */
export const fill = (pattern: string, values: Values) =>
  pattern
    .split(PLACEHOLDER)
    .map((part, index) => (index % 2 ? String(filling(values, part)) : part))
    .join('');

/**
 * A text as part of a page: its markup and line breaks count, its placeholders take whatever a template can
 * show, and a value is never read as markup.
 */
export function richText(key: TextKey, values: Values = {}) {
  const { strings, names } = templateOf(text(key));
  return html(strings, ...names.map((name) => filling(values, name)));
}

const filling = (values: Values, name: string) =>
  name in values ? (values as Record<string, unknown>)[name] : `{${name}}`;

const templates = new Map<string, { strings: TemplateStringsArray; names: string[] }>();

/** A text cut at its placeholders. It is kept, since a template is recognised by the identity of its strings. */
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
