import type { Language } from '../ground/state';
import { loadTable, setLanguage, spoken, type TextKey, text, traduzioni } from './dictionary';

const STORED_LANGUAGE = 'zelu_lingua';

/** Speaks the language that was last chosen on this device, Italian at first. */
export const startLanguage = () => applicaTraduzioni(localStorage.getItem(STORED_LANGUAGE) || 'it');

let wanted = '';

/** Makes a language that of the interface, puts its texts into the page and remembers it on this device. */
export async function applicaTraduzioni(code: string) {
  if (!isLanguage(code)) return reportMissing(code);
  wanted = code;
  try {
    await loadTable(code);
  } catch {
    return reportMissing(code);
  }
  if (wanted !== code) return;
  setLanguage(code);
  document.documentElement.lang = code;
  fillMarkers(document);
  localStorage.setItem(STORED_LANGUAGE, code);
  console.log('Zelu: Lingua impostata su', code);
}

const isLanguage = (code: string): code is Language => Object.hasOwn(traduzioni, code);

const reportMissing = (code: string) =>
  console.error('Zelu Error: Dizionario non trovato per la lingua', code);

/** Puts the texts of the interface's language into the marked elements; one without a text keeps its own. */
export function fillMarkers(root: ParentNode) {
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n]')) {
    const content = text(element.dataset.i18n as TextKey);
    if (content) element.innerHTML = 'sign' in element.dataset ? withSign(content) : content;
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
    for (const element of root.querySelectorAll(`[data-english-${name}]`)) speakAttribute(element, name);
}

/**
 * A placeholder, hint or name that has no key and is drawn once stands there in Italian, with its English twin beside it,
 * and so does a choice of a list, as its `label`: `placeholder="Contatore" data-english-placeholder="Meter"`.
 */
function speakAttribute(element: Element, name: string) {
  const [english, italian] = [`data-english-${name}`, `data-italian-${name}`];
  if (!element.hasAttribute(italian)) element.setAttribute(italian, element.getAttribute(name) ?? '');
  element.setAttribute(name, element.getAttribute(spoken(italian, english))!);
}

/** A text that begins with a sign, which gets an element of its own: on a phone it stands above the words. */
const withSign = (content: string) => content.replace(/^(\S+) /, '<span class="tab-sign">$1</span> ');
