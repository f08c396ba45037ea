import type { Lookup, StoredDocument } from '../documents/model';
import { MAX_EXPRESSIONS, MAX_READS } from '../documents/permission';
import { fail, fromFields, LazyMap, Path, type RuleValue } from './values';

/** Thrown if the rules cost too much. Access is then denied, even if another rule would allow it. */
export const LIMIT_EXCEEDED = new Error('The rules cost more than a request may.');

/** State of the rules while they check one document or query. */
export class Run {
  /**
   * Values of the variables and parameters in the rules file. Names in a document's path are undefined if a query
   * leaves them open.
   */
  readonly variables: (RuleValue | undefined)[] = [];
  expressions = 0;
  readonly #documents = new Map<string, RuleValue>();
  readonly #lookedUp = new Set<string>();

  constructor(
    private readonly lookup: Lookup,
    private readonly lookupAfter = lookup,
  ) {}

  count(): void {
    if (++this.expressions > MAX_EXPRESSIONS) throw LIMIT_EXCEEDED;
  }

  /**
   * The document as a rule sees it, or null. As on a real project, `get` and `exists` for the same document count as
   * two reads.
   */
  document(path: RuleValue | undefined, method: 'get' | 'exists' | 'getAfter' | 'existsAfter'): RuleValue {
    const name = path instanceof Path ? nameOf(path) : fail();
    const key = `${method} ${name}`;
    let document = this.#documents.get(key);
    if (document === undefined) {
      document = documentValue(method.endsWith('After') ? this.lookupAfter(name) : this.lookup(name));
      this.#documents.set(key, document);
      this.#lookedUp.add(name);
      if (this.reads > MAX_READS) throw LIMIT_EXCEEDED;
    }
    return document;
  }

  get reads(): number {
    return this.#documents.size;
  }

  get lookedUp(): string[] {
    return [...this.#lookedUp];
  }
}

/** `/databases/(default)/documents/a/b` is `a/b` in our database. */
function nameOf({ segments }: Path): string {
  const isDocument = segments[0] === 'databases' && segments[2] === 'documents' && segments.length % 2 === 1;
  return isDocument && segments.length > 3 ? segments.slice(3).join('/') : fail();
}

export function documentValue(document: StoredDocument | undefined): RuleValue {
  if (!document) return null;
  const segments = document.path.split('/');
  // The document's parts, as functions that run only when a rule reads them: the data may have to be parsed, and most
  // rules never read it.
  const parts: Record<string, () => RuleValue> = {
    data: () => fromFields(document.fields),
    id: () => segments.at(-1)!,
    __name__: () => new Path(['databases', '(default)', 'documents', ...segments]),
  };
  return new LazyMap(parts, (make) => make());
}
