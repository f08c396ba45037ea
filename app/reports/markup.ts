import type { TemplateResult } from 'lit-html';
import { asText } from '../ground/stored';

/**
 * Returns the HTML of a template, which must have no event handlers. Escapes the values, as lit-html does, but renders
 * thousands of rows three times as fast.
 */
export function markupOf(content: unknown): string {
  if (Array.isArray(content)) return content.map(markupOf).join('');
  return isTemplate(content) ? templateHtml(content) : escapeHtml(asText(content) ?? '');
}

/** Only real templates have `strings.raw`. A stored record may contain an object that looks like a template. */
const isTemplate = (content: unknown): content is TemplateResult =>
  Array.isArray(Object(content).strings) && 'raw' in Object(content).strings;

function templateHtml({ strings, values }: TemplateResult) {
  let markup = strings[0]!;
  for (const [place, value] of values.entries()) {
    // Without quotes, an attribute's value would end at its first space.
    const quote = strings[place]!.endsWith('=') ? '"' : '';
    markup += quote + markupOf(value) + quote + strings[place + 1];
  }
  return markup;
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);
