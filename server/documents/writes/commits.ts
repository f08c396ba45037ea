import type { Caller } from '../../caller';
import { complain } from '../../cannot-start';
import type { Database } from '../../database';
import { isMachineFault } from '../../machine-faults';
import { asRefusal, Refusal } from '../../refusal';
import { chargeRules } from '../charge';
import type {
  Change,
  Commit,
  CommitAnswer,
  Documents,
  Guard,
  Lookup,
  Micros,
  Value,
  Verdict,
} from '../model';
import { sharedPermissionCheck } from '../permission';
import { openClock } from '../storage/clock';
import { timeText } from '../values/times';
import { openGuestLimits } from './guest-limits';
import { applyWrite, objectionTo, parseWrite, type Write, workOf } from './write';

const MAX_WRITES = 500;
/** Limits for the work of one commit, as estimated by `workOf`. A commit blocks all other requests while it runs. */
const MAX_WORK = 200_000_000;
const MAX_STRANGER_WORK = 12_000_000;
/** After this time, in ms, a transaction takes no more commits. */
const MAX_TURN_TIME = 30;

interface Request {
  caller: Caller | null | 'server';
  /** The caller has no role, such as a guest who orders. */
  isStranger: boolean;
  writes: Write[];
  resolve: (answer: CommitAnswer) => void;
  reject: (refusal: Refusal) => void;
}

/** The result of one write of a commit. */
interface Step {
  write: Write;
  change: Change;
  transformResults?: Value[];
  /** Why this write makes the commit fail. The writes after it are not tried. */
  objection?: Refusal;
}

/**
 * Commits that wait at the same moment are saved together in one transaction: waiting for the disk is what makes a
 * write slow, and many can share it. Each commit still succeeds or fails alone, unless the disk fails.
 */
export function openCommits(
  database: Database,
  guard: Guard,
  find: Lookup,
  save: (change: Change, time: Micros) => void,
): Pick<Documents, 'time' | 'timeOfAnswer' | 'commit' | 'follow'> {
  const clock = openClock(database);
  const checkGuestLimits = openGuestLimits(database, find);
  const waiting: Request[] = [];
  const followers = new Set<(commit: Commit) => void>();

  async function commit(caller: Request['caller'], inputs: unknown[]): Promise<CommitAnswer> {
    if (inputs.length > MAX_WRITES) {
      throw new Refusal('INVALID_ARGUMENT', `A commit can have ${MAX_WRITES} writes at most.`);
    }
    const writes = inputs.map(parseWrite);
    return new Promise((resolve, reject) => {
      if (waiting.length === 0) setImmediate(commitWaiting);
      const isStranger = caller !== 'server' && !caller?.hasRole;
      // Commits of staff go first: otherwise, anybody could delay them by sending many.
      const ahead = isStranger ? -1 : waiting.findIndex((other) => other.isStranger);
      waiting.splice(ahead < 0 ? waiting.length : ahead, 0, { caller, isStranger, writes, resolve, reject });
    });
  }

  function commitWaiting(): void {
    const requests: Request[] = [];
    const changes = new Map<string, Change>();
    let outcomes: (CommitAnswer | Refusal)[];
    try {
      outcomes = applyWaiting(requests, changes);
    } catch (error) {
      complain(error);
      const refusal = new Refusal('UNAVAILABLE', 'The database cannot be written at the moment.');
      for (const { reject } of requests) reject(refusal);
      return;
    } finally {
      if (waiting.length > 0) setImmediate(commitWaiting);
    }
    notifyFollowers({
      time: clock.latest,
      changes: [...changes.values()].filter(({ before, after }) => before || after),
    });
    for (const [index, outcome] of outcomes.entries()) {
      if (outcome instanceof Refusal) requests[index]!.reject(outcome);
      else requests[index]!.resolve(outcome);
    }
  }

  /**
   * Applies waiting commits in one transaction, until `MAX_TURN_TIME` is over: large ones must not delay everybody
   * else.
   */
  const applyWaiting = database.transaction((requests: Request[], changes: Map<string, Change>) => {
    const outcomes: (CommitAnswer | Refusal)[] = [];
    const turnEnds = performance.now() + MAX_TURN_TIME;
    do {
      const request = waiting.shift()!;
      requests.push(request);
      try {
        const { answer, changed } = apply(request);
        for (const change of changed) mergeChange(changes, change);
        outcomes.push(answer);
      } catch (error) {
        if (isMachineFault(error)) throw error;
        outcomes.push(asRefusal(error));
      }
    } while (waiting.length > 0 && performance.now() < turnEnds);
    if (outcomes.some((outcome) => !(outcome instanceof Refusal))) clock.keep();
    return outcomes;
  });

  /** Applies one commit in a nested transaction, which changes nothing in the database if it fails. */
  const apply = database.transaction(({ caller, isStranger, writes }: Request) => {
    const time = clock.next();
    const now = Date.now() * 1000;
    const changes = new Map<string, Change>();
    const findAfter: Lookup = (path) => (changes.has(path) ? changes.get(path)!.after : find(path));
    let workLeft = isStranger ? MAX_STRANGER_WORK : MAX_WORK;
    const steps: Step[] = [];
    for (const write of writes) {
      const before = findAfter(write.path);
      workLeft -= workOf(write, before);
      if (workLeft < 0)
        throw new Refusal('INVALID_ARGUMENT', 'These documents are too large for one commit.');
      const { after, transformResults } = applyWrite(write, before, time, now);
      const isGone = changes.has(write.path) && !before;
      const objection = objectionTo(write, before, after, isStranger, isGone);
      steps.push({ write, change: { path: write.path, before, after }, transformResults, objection });
      if (objection) break;
      if (write.action !== 'verify') mergeChange(changes, { path: write.path, before, after });
    }

    // Ask the access rules only now, since they may need the state after the commit.
    if (caller !== 'server') {
      const demand = sharedPermissionCheck();
      for (const step of steps) {
        const verdict = judge(caller, step, findAfter);
        chargeRules(verdict.reads);
        demand(verdict);
      }
    }
    const objection = steps.at(-1)?.objection;
    if (objection) throw objection;

    const changed = [...changes.values()].filter(({ before, after }) => before !== after);
    for (const change of changed) {
      if (isStranger) checkGuestLimits(change);
      save(change, time);
    }
    const writeResults = steps.map(({ change: { after }, transformResults }) => ({
      updateTime: timeText(after?.updateTime ?? time),
      transformResults,
    }));
    return { answer: { time, writeResults }, changed };
  });

  /** If a write fails, its error tells something about the document. So the caller then needs the right to read it. */
  const judge = (caller: Caller | null, { write, change, objection }: Step, findAfter: Lookup): Verdict =>
    write.action === 'verify' || objection
      ? guard.read(caller, change.path, change.before, find)
      : guard.write(caller, change, find, findAfter);

  function notifyFollowers(commit: Commit): void {
    if (commit.changes.length === 0) return;
    for (const follower of followers) {
      try {
        follower(commit);
      } catch (error) {
        console.error('A follower of the documents failed.', error);
      }
    }
  }

  return {
    get time() {
      return clock.latest;
    },
    timeOfAnswer: clock.nextForAnswer,
    commit,
    follow(listener) {
      followers.add(listener);
      return () => followers.delete(listener);
    },
  };
}

/** Merges successive changes of a document into one. */
function mergeChange(changes: Map<string, Change>, { path, before, after }: Change): void {
  const earlier = changes.get(path);
  changes.set(path, { path, before: earlier ? earlier.before : before, after });
}
