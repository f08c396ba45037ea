import type { Lookup, StoredDocument } from '../documents/model';
import { fail, fromFields, mapOf, Path, type RuleValue } from './values';

/** The real service ends a rule that asks for more documents. */
const MOST_LOOKUPS = 10;

/** One request while its rules are worked out. */
export class Run {
  /** What each name of the rules file stands for now; undefined where a query leaves it open. */
  readonly variables: (RuleValue | undefined)[] = [];
  private readonly documents = new Map<string, RuleValue>();

  constructor(private readonly lookup: Lookup) {}

  /** The document as a rule sees it, or null. Each is looked up once, however often the rules ask. */
  document(path: RuleValue | undefined): RuleValue {
    const name = path instanceof Path ? nameOf(path) : fail();
    let document = this.documents.get(name);
    if (document === undefined) {
      if (this.documents.size === MOST_LOOKUPS) fail();
      document = documentValue(this.lookup(name));
      this.documents.set(name, document);
    }
    return document;
  }

  get lookedUp(): string[] {
    return [...this.documents.keys()];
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
  return mapOf({
    data: fromFields(document.fields),
    id: segments.at(-1)!,
    __name__: new Path(['databases', '(default)', 'documents', ...segments]),
  });
}
