import type { Lookup, StoredDocument } from '../documents/model';
import { MOST_EXPRESSIONS, MOST_READS } from '../documents/permission';
import { fail, fromFields, LazyMap, Path, type RuleValue } from './values';

/** Ends all rules of a request, and not only the one that has cost too much. */
export const TOO_DEAR = new Error('The rules cost more than a request may.');

/** One request while its rules are worked out. */
export class Run {
  /** What each name of the rules file stands for now; undefined where a query leaves it open. */
  readonly variables: (RuleValue | undefined)[] = [];
  expressions = 0;
  readonly #documents = new Map<string, RuleValue>();
  readonly #lookedUp = new Set<string>();

  constructor(
    private readonly lookup: Lookup,
    private readonly lookupAfter = lookup,
  ) {}

  /** Counts one more expression. */
  count(): void {
    if (++this.expressions > MOST_EXPRESSIONS) throw TOO_DEAR;
  }

  /**
   * The document as a rule sees it, or null. A real project remembers what one function has found, and counts anew when
   * another one asks for the same document.
   */
  document(path: RuleValue | undefined, asking: 'get' | 'exists' | 'getAfter' | 'existsAfter'): RuleValue {
    const name = path instanceof Path ? nameOf(path) : fail();
    const question = `${asking} ${name}`;
    let document = this.#documents.get(question);
    if (document === undefined) {
      document = documentValue(asking.endsWith('After') ? this.lookupAfter(name) : this.lookup(name));
      this.#documents.set(question, document);
      this.#lookedUp.add(name);
      if (this.reads > MOST_READS) throw TOO_DEAR;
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

/** `/databases/(default)/documents/a/b` is `a/b` to our database. */
function nameOf({ segments }: Path): string {
  const isDocument = segments[0] === 'databases' && segments[2] === 'documents' && segments.length % 2 === 1;
  return isDocument && segments.length > 3 ? segments.slice(3).join('/') : fail();
}

export function documentValue(document: StoredDocument | undefined): RuleValue {
  if (!document) return null;
  const segments = document.path.split('/');
  // Most rules never look at the data, which may have to be parsed first.
  const parts: Record<string, () => RuleValue> = {
    data: () => fromFields(document.fields),
    id: () => segments.at(-1)!,
    __name__: () => new Path(['databases', '(default)', 'documents', ...segments]),
  };
  return new LazyMap(parts, (make) => make());
}
