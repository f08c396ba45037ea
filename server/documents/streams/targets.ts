import { asRefusal, Refusal } from '../../refusal';
import { chargeRules } from '../charge';
import type { Change, Commit, Documents, Lookup, Micros, StoredDocument, Verdict } from '../model';
import { requirePermission } from '../permission';
import { type Outcome, placesOf, type Topic } from './topics';

/** One listener of one page. */
export interface Target {
  /** The page's own number for the listener. */
  id: number;
  page: Page;
  topic: Topic;
  /** Asks the access rules whether the page may read the listener's documents now. */
  judge(find: Lookup): Verdict;
}

/** How a commit affects one document in the results of a page's listeners. */
export interface News {
  path: string;
  document: Outcome['document'];
  /** Listeners that have the document in their results now. */
  within: number[];
  /** Listeners that may have had the document before, but no longer do. */
  left: number[];
}

/** A page that listens to documents and queries, as the server sees it. */
export interface Page {
  tell(news: Iterable<News>, time: Micros): void;
  /** Tells the page that the server has ended one of its listeners. */
  dismiss(target: number, reason: Refusal): void;
}

interface Followed {
  topic: Topic;
  targets: Set<Target>;
}

interface Told {
  targets: ReadonlySet<Target>;
  outcomes: Outcome[];
}

/** The listeners of all pages. If many listen to the same query, the server compares each change with it only once. */
export class LiveTargets {
  readonly #followed = new Map<string, Followed>();
  readonly #byPlace = new Multimap<Followed>();
  /** The listeners whose right to read depends on a document, by the document's path. */
  readonly #byGround = new Multimap<Target>();
  readonly #grounds = new Map<Target, readonly string[]>();

  constructor(private readonly documents: Documents) {
    documents.follow((commit) => {
      this.#checkRights(commit);
      this.#spread(commit);
    });
  }

  add(target: Target): void {
    const verdict = target.judge(this.documents.find);
    chargeRules(verdict.reads);
    requirePermission(verdict);

    const followed = this.#followed.get(target.topic.key) ?? { topic: target.topic, targets: new Set() };
    followed.targets.add(target);
    this.#followed.set(followed.topic.key, followed);
    this.#byPlace.add(followed.topic.place, followed);
    this.#restOn(target, verdict.lookedUp);
  }

  remove(target: Target): void {
    this.#restOn(target, []);
    this.#grounds.delete(target);
    const followed = this.#followed.get(target.topic.key);
    followed?.targets.delete(target);
    if (followed?.targets.size !== 0) return;
    this.#followed.delete(followed.topic.key);
    this.#byPlace.remove(followed.topic.place, followed);
  }

  #restOn(target: Target, paths: readonly string[]): void {
    for (const path of this.#grounds.get(target) ?? []) this.#byGround.remove(path, target);
    for (const path of paths) this.#byGround.add(path, target);
    this.#grounds.set(target, paths);
  }

  #checkRights({ changes }: Commit): void {
    const concerned = new Set(changes.flatMap(({ path }) => this.#byGround.get(path)));
    // Cache the documents that the access rules look up: hundreds of listeners may depend on the same one.
    const found = new Map<string, StoredDocument | undefined>();
    const find: Lookup = (path) => {
      if (!found.has(path)) found.set(path, this.documents.find(path));
      return found.get(path);
    };
    for (const target of concerned) {
      const verdict = target.judge(find);
      if (verdict.allowed) {
        this.#restOn(target, verdict.lookedUp);
      } else {
        this.#dismiss(target, new Refusal('PERMISSION_DENIED', 'The right to read this has ended.'));
      }
    }
  }

  #dismiss(target: Target, reason: Refusal): void {
    this.remove(target);
    target.page.dismiss(target.id, reason);
  }

  #spread({ time, changes }: Commit): void {
    const concerned = new Map<Followed, Change[]>();
    for (const change of changes) {
      for (const followed of placesOf(change.path).flatMap((place) => this.#byPlace.get(place))) {
        const itsChanges = concerned.get(followed) ?? [];
        itsChanges.push(change);
        concerned.set(followed, itsChanges);
      }
    }

    const ready: Told[] = [];
    for (const [{ topic, targets }, itsChanges] of concerned) {
      const outcomes = topic.update(itsChanges);
      if (Array.isArray(outcomes)) ready.push({ targets, outcomes });
      else this.#tellLater(targets, outcomes, time);
    }
    this.#tell(ready, time);
  }

  async #tellLater(targets: ReadonlySet<Target>, outcomes: Promise<Outcome[]>, time: Micros) {
    try {
      this.#tell([{ targets, outcomes: await outcomes }], time);
    } catch (error) {
      // The query could not run again. End its listeners, so that their pages do not go on showing old results.
      for (const target of [...targets]) this.#dismiss(target, asRefusal(error));
    }
  }

  #tell(told: Told[], time: Micros): void {
    const newsOfPages = new Map<Page, Map<string, News>>();
    for (const { targets, outcomes } of told) {
      for (const { path, document, belongs } of outcomes) {
        for (const { page, id } of targets) {
          const newsOfPage = newsOfPages.get(page) ?? new Map<string, News>();
          newsOfPages.set(page, newsOfPage);
          const news = newsOfPage.get(path) ?? { path, document, within: [], left: [] };
          newsOfPage.set(path, news);
          news.document ??= document;
          (belongs ? news.within : news.left).push(id);
        }
      }
    }
    for (const [page, news] of newsOfPages) page.tell(news.values(), time);
  }
}

/** A map that can hold several values for the same key. */
class Multimap<Thing> {
  readonly #things = new Map<string, Set<Thing>>();

  get(name: string): Thing[] {
    return [...(this.#things.get(name) ?? [])];
  }

  add(name: string, thing: Thing): void {
    const things = this.#things.get(name) ?? new Set();
    this.#things.set(name, things.add(thing));
  }

  remove(name: string, thing: Thing): void {
    const things = this.#things.get(name);
    things?.delete(thing);
    if (things?.size === 0) this.#things.delete(name);
  }
}
