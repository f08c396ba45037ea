import { Backlog } from '../../backlog';
import { chunksOf, type HttpRequest } from '../../http';
import { Refusal } from '../../refusal';

export interface FormField {
  name: string;
  /** Missing when the field was damaged, or longer than allowed. */
  value?: string;
}

/** A client sends a thousand messages in one post at most, and three fields about them. */
const MOST_FIELDS = 1_003;

/** Millions of empty fields fit into a few megabytes, and everybody else would wait while they are gone through. */
function mustBeFew(fields: number): void {
  if (fields > MOST_FIELDS) throw new Refusal('INVALID_ARGUMENT', 'The form has too many fields.');
}

/** Reads a small form that has arrived as a whole. */
export function fieldsIn(form: string): URLSearchParams {
  mustBeFew(form.split('&', MOST_FIELDS + 1).length);
  return new URLSearchParams(form);
}

/** Reads a posted form field by field as it arrives, so that a large one is never in memory as a whole. */
export async function* formFields(request: HttpRequest, longest: number): AsyncGenerator<FormField> {
  let parts: Buffer[] = [];
  let length = 0;
  let count = 0;
  const backlog = new Backlog(() => request.destroy());

  const add = (part: Buffer) => {
    length += part.length;
    if (length > longest) return;
    parts.push(part);
    backlog.add(part.length);
  };
  const finish = (): FormField => {
    mustBeFew(++count);
    const [name = '', value = ''] = split(Buffer.concat(parts).toString('latin1'));
    const field = length <= longest ? { name, value: decode(value) } : { name };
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
