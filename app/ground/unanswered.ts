import type { DocumentReference } from 'firebase/firestore';
import { auth } from './project';

/** A change, and what came of each try. A mark (idempotency key) stored with it says which of them has arrived. */
export interface Change<T> {
  asked?: string;
  /** Whoever has not signed in has no place for one. */
  mark?: DocumentReference;
  isMarked?: boolean;
  /** The marks of equal changes that got no answer. */
  earlier: string[];
  outcomes: T[];
}

/** So long a form that nobody touches holds what was pressed in it. Later, somebody else may stand there. */
const ONE_PRESS = 10 * 60_000;

interface Pressed {
  change: Change<unknown>;
  at: number;
  isNumbered: boolean;
}

/** Changes without an answer whose form still stands as it was: pressed once more, each is the same. */
const pressed = new Map<string, Pressed>();

/** Whoever types, chooses or turns to another screen and then asks for the same means it once more. */
export function leaveForms() {
  for (const [asked, { isNumbered }] of pressed) if (!isNumbered) pressed.delete(asked);
}

export function keepPressed(change: Change<unknown>, isNumbered: boolean) {
  if (change.asked) pressed.set(change.asked, { change, at: Date.now(), isNumbered });
}

export function pressedAgain<T>(asked: string): Change<T> | undefined {
  const found = pressed.get(asked);
  pressed.delete(asked);
  return found && (found.isNumbered || Math.abs(Date.now() - found.at) < ONE_PRESS)
    ? (found.change as Change<T>)
    : undefined;
}

/** What was asked for, by the path of its mark: all that this user has sent from here, on whatever day, without an answer. */
type Unanswered = Record<string, string>;

const MOST_KEPT = 100;

const keptAs = () => `zelu_unanswered ${auth.currentUser?.uid}`;
const kept = () => Object.entries(JSON.parse(localStorage.getItem(keptAs()) ?? '{}') as Unanswered);

function keep(all: [mark: string, asked: string][]) {
  if (all.length) localStorage.setItem(keptAs(), JSON.stringify(Object.fromEntries(all.slice(-MOST_KEPT))));
  else localStorage.removeItem(keptAs());
}

/** What this page has sent a moment ago may still get its answer. */
const onTheirWay = new Set<string>();

/** The marks of all equal changes that got no answer. */
export const unansweredLike = (asked: string) =>
  kept()
    .filter(([mark, other]) => other === asked && !onTheirWay.has(mark))
    .map(([mark]) => mark);

/** To be called before it is sent: the page may be gone when the answer should come. */
export function keepUnanswered(mark: string, asked: string) {
  onTheirWay.add(mark);
  keep([...kept().filter(([other]) => other !== mark), [mark, asked]]);
}

export const noLongerOnItsWay = (mark: string) => onTheirWay.delete(mark);

export function forgetUnanswered(marks: string[]) {
  if (!marks.length) return;
  const all = kept();
  const others = all.filter(([mark]) => !marks.includes(mark));
  if (others.length < all.length) keep(others);
}
