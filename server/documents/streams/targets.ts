import { asRefusal, Refusal } from '../../refusal';
import type { Change, Commit, Documents, Micros, Verdict } from '../model';
import { type Outcome, placesOf, type Topic } from './topics';

/** One listener of one page. */
export interface Target {
  /** The page's own number for it. */
  id: number;
  page: Page;
  topic: Topic;
  /** Whether the page may follow the topic, as things are now. */
  judge(): Verdict;
}

/** What a commit did to one document, for all targets of one page. */
export interface News {
  path: string;
  document: Outcome['document'];
  /** Targets that hold the document now. */
  within: number[];
  /** Targets that may have held it before. */
  left: number[];
}

/** The page behind a listen stream. */
export interface Page {
  tell(news: Iterable<News>, time: Micros): void;
  /** The target has ended. */
  dismiss(target: number, reason: Refusal): void;
}

interface Followed {
  topic: Topic;
  targets: Set<Target>;
}

/** All that pages follow at the moment. Pages that ask the same share one comparison with each change. */
export class LiveTargets {
  readonly #followed = new Map<string, Followed>();
  readonly #byPlace = new Multimap<Followed>();
  /** Targets by the documents on which the right to follow them rests. */
  readonly #byGround = new Multimap<Target>();
  readonly #grounds = new Map<Target, readonly string[]>();

  constructor(documents: Documents) {
    documents.follow((commit) => {
      this.#checkRights(commit);
      this.#spread(commit);
    });
  }

  /** Begins to follow, and gives the topic that all its followers share. */
  add(target: Target): Topic {
    const verdict = target.judge();
    if (!verdict.allowed) throw new Refusal('PERMISSION_DENIED', 'Missing or insufficient permissions.');

    const followed = this.#followed.get(target.topic.key) ?? { topic: target.topic, targets: new Set() };
    followed.targets.add(target);
    this.#followed.set(followed.topic.key, followed);
    this.#byPlace.add(followed.topic.place, followed);
    this.#restOn(target, verdict.lookedUp);
    return followed.topic;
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
    for (const target of concerned) {
      const verdict = target.judge();
      if (verdict.allowed) {
        this.#restOn(target, verdict.lookedUp);
      } else {
        this.#dismiss(target, new Refusal('PERMISSION_DENIED', 'The right to read this has ended.'));
      }
    }
  }

  /** Whoever follows a topic that cannot be answered any more had better know. */
  #outcomes(topic: Topic, targets: Set<Target>, changes: Change[]): Outcome[] {
    try {
      return topic.update(changes);
    } catch (error) {
      for (const target of [...targets]) this.#dismiss(target, asRefusal(error));
      return [];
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

    const newsOfPages = new Map<Page, Map<string, News>>();
    for (const [{ topic, targets }, itsChanges] of concerned) {
      for (const { path, document, belongs } of this.#outcomes(topic, targets, itsChanges)) {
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

/** Finds all things that are filed under the same name. */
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
