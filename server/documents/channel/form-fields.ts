import { Backlog } from '../../backlog';
import { type HttpRequest, piecesOf } from '../../http';

export interface FormField {
  name: string;
  /** Missing when the field was damaged, or longer than allowed. */
  value?: string;
}

/** Reads a posted form field by field as it arrives, so that a large one is never in memory as a whole. */
export async function* formFields(request: HttpRequest, longest: number): AsyncGenerator<FormField> {
  let parts: Buffer[] = [];
  let length = 0;
  const backlog = new Backlog(() => request.destroy());

  const add = (part: Buffer) => {
    length += part.length;
    if (length > longest) return;
    parts.push(part);
    backlog.add(part.length);
  };
  const finish = (): FormField => {
    const [name = '', value = ''] = split(Buffer.concat(parts).toString('latin1'));
    const field = length <= longest ? { name, value: decode(value) } : { name };
    parts = [];
    length = 0;
    backlog.remove(backlog.size);
    return field;
  };

  try {
    for await (const chunk of piecesOf(request)) {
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
