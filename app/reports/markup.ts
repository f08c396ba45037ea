import type { TemplateResult } from 'lit-html';
import { asText } from '../ground/stored';

/**
 * The markup of a template without handlers. A browser takes in thousands of rows at once as markup in a third of the
 * time in which it puts them together one by one. Whatever is put into a template stays a text, here too.
 */
export function markupOf(content: unknown): string {
  if (Array.isArray(content)) return content.map(markupOf).join('');
  return isTemplate(content) ? written(content) : escaped(asText(content) ?? '');
}

/** Only the code has the texts of a template as they were written. A stored record can hold anything that looks like one. */
const isTemplate = (content: unknown): content is TemplateResult =>
  Array.isArray(Object(content).strings) && 'raw' in Object(content).strings;

function written({ strings, values }: TemplateResult) {
  let markup = strings[0]!;
  for (const [place, value] of values.entries()) {
    // The value of an attribute that has no quotes of its own would end at its first space.
    const quote = strings[place]!.endsWith('=') ? '"' : '';
    markup += quote + markupOf(value) + quote + strings[place + 1];
  }
  return markup;
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => SIGNS[sign]!);
