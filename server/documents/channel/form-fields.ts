import { Backlog } from '../../backlog';
import { chunksOf, type HttpRequest } from '../../http';
import { Refusal } from '../../refusal';

export interface FormField {
  name: string;
  /** The field's decoded value. Missing if the field was damaged or too long. */
  value?: string;
}

/** A form that a client sends contains at most a thousand messages, and the fields `headers`, `count` and `ofs`. */
const MAX_FIELDS = 1_003;

/**
 * Throws if a form has too many fields: a few megabytes can hold millions of empty ones, and parsing them would delay
 * everybody else.
 */
function requireFewFields(fields: number): void {
  if (fields > MAX_FIELDS) throw new Refusal('INVALID_ARGUMENT', 'The form has too many fields.');
}

/** Parses a posted form that has already been read as a whole. */
export function parseForm(form: string): URLSearchParams {
  requireFewFields(form.split('&', MAX_FIELDS + 1).length);
  return new URLSearchParams(form);
}

/** Parses a posted form field by field as it arrives, so that a large one never fills the memory. */
export async function* streamFormFields(
  request: HttpRequest,
  maxFieldSize: number,
): AsyncGenerator<FormField> {
  let parts: Buffer[] = [];
  let length = 0;
  let count = 0;
  const backlog = new Backlog(() => request.destroy());

  const add = (part: Buffer) => {
    length += part.length;
    if (length > maxFieldSize) return;
    parts.push(part);
    backlog.add(part.length);
  };
  const finish = (): FormField => {
    requireFewFields(++count);
    const [name = '', value = ''] = split(Buffer.concat(parts).toString('latin1'));
    const field = length <= maxFieldSize ? { name, value: decode(value) } : { name };
    parts = [];
    length = 0;
    backlog.remove(backlog.size);
    return field;
  };

  try {
    for await (const chunk of chunksOf(request)) {
      let start = 0;
      for (let end = chunk.indexOf('&'); end !== -1; end = chunk.indexOf('&', start)) {
        add(chunk.subarray(start, end));
        yield finish();
        start = end + 1;
      }
      add(chunk.subarray(start));
    }
    yield finish();
  } finally {
    backlog.close();
  }
}

function split(field: string): string[] {
  const equals = field.indexOf('=');
  return equals === -1 ? [field] : [field.slice(0, equals), field.slice(equals + 1)];
}

function decode(text: string): string | undefined {
  try {
    return decodeURIComponent(text.replaceAll('+', ' '));
  } catch {
    return undefined;
  }
}
