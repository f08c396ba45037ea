import type { Language } from '../ground/state';

export type Table = Readonly<Record<string, string | readonly string[]>>;

/**
 * A text of the dictionary. It may hold markup and is safe to show as such; joined with anything else it
 * becomes a plain string, which the dialogs do not take: values go into a template, which escapes them.
 */
export type Text = string & { readonly fromDictionary: true };

/** The texts of both languages, by key. A table is empty until it has been loaded. */
export const traduzioni: Record<Language, Table> = { it: {}, en: {} };

/** The language of the interface. */
export let linguaAttuale: Language = 'it';

/** The text under a key in the language of the interface, or the given Italian one where there is none. */
export function text(key: string, italian = ''): Text {
  const found = traduzioni[linguaAttuale][key];
  return (typeof found === 'string' && found ? found : italian) as Text;
}

export function setLanguage(code: Language) {
  linguaAttuale = code;
}
