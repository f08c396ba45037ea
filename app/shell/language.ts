import type { Language } from '../ground/state';
import { loadTable, setLanguage, spoken, type TextKey, text, traduzioni } from './dictionary';

const STORED_LANGUAGE = 'zelu_lingua';

/** Uses the language that was last chosen on this device, or else Italian. */
export const startLanguage = () => applicaTraduzioni(localStorage.getItem(STORED_LANGUAGE) || 'it');

let requestedLanguage = '';

/** Switches the interface to a language, and remembers it on this device. */
export async function applicaTraduzioni(code: string) {
  if (!isLanguage(code)) return reportMissing(code);
  requestedLanguage = code;
  try {
    await loadTable(code);
  } catch {
    return reportMissing(code);
  }
  if (requestedLanguage !== code) return;
  setLanguage(code);
  document.documentElement.lang = code;
  fillMarkers(document);
  localStorage.setItem(STORED_LANGUAGE, code);
  console.log('Zelu: Lingua impostata su', code);
}

const isLanguage = (code: string): code is Language => Object.hasOwn(traduzioni, code);

const reportMissing = (code: string) =>
  console.error('Zelu Error: Dizionario non trovato per la lingua', code);

/** Translates elements with `data-i18n…` or `data-english-…` attributes. If a text is missing, the old one stays. */
export function fillMarkers(root: ParentNode) {
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n]')) {
    const content = text(element.dataset.i18n as TextKey);
    if (content) element.innerHTML = 'sign' in element.dataset ? wrapIcon(content) : content;
  }
  for (const field of root.querySelectorAll<HTMLInputElement>('[data-i18n-placeholder]')) {
    const placeholder = text(field.dataset.i18nPlaceholder as TextKey);
    if (placeholder) field.placeholder = placeholder;
  }
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n-label]')) {
    const name = text(element.dataset.i18nLabel as TextKey);
    if (name) element.ariaLabel = name;
  }
  for (const name of ['placeholder', 'title', 'aria-label', 'label'])
    for (const element of root.querySelectorAll(`[data-english-${name}]`)) translateAttribute(element, name);
}

/**
 * Translates an attribute without a dictionary key, in markup that is drawn only once. The attribute holds the Italian
 * text, and a second one the English text: `placeholder="Contatore" data-english-placeholder="Meter"`.
 */
function translateAttribute(element: Element, name: string) {
  const [english, italian] = [`data-english-${name}`, `data-italian-${name}`];
  if (!element.hasAttribute(italian)) element.setAttribute(italian, element.getAttribute(name) ?? '');
  element.setAttribute(name, element.getAttribute(spoken(italian, english))!);
}

/** Puts the icon at the start of a text into its own element: on a phone held upright, it stands above the words. */
const wrapIcon = (content: string) => content.replace(/^(\S+) /, '<span class="tab-sign">$1</span> ');
