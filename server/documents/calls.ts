/*
 * Answers single HTTP calls on the document store with JSON text. The address yields the parent's
 * name and the call, and the token yields the caller, whose role decides how large the body may
 * be. The call's handler then asks the guard for permission, except for commits, which pass the
 * caller on to the store. Reads are charged along the way. The answer stays in pieces until it is
 * compressed and sent.
 */
import { Backlog } from '../backlog';
import type { Caller, Identify } from '../caller';
import { readJson, type Service, sendCompressed, tokenOf } from '../http';
import { Refusal } from '../refusal';
import { nextTurn } from '../turns';
import { charge, chargeCount, chargeQuery, chargeRules } from './charge';
import type { Documents, Guard, Query, Value } from './model';
import { requirePermission, sharedPermissionCheck } from './permission';
import { shapeOf } from './queries/matching';
import { parseQuery } from './queries/parse-query';
import { parseFieldPath, readField } from './values/field-paths';
import { documentPathOf } from './values/names';
import { add, double, isNumber, numberIn } from './values/numbers';
import { asArray, asObject, asText } from './values/parse-value';
import { timeText } from './values/times';
import { wireText } from './values/wire';

const MAX_REQUEST_SIZE = 10 * 1024 * 1024;
/** How many documents one `batchGet` can read: as many as a commit can write. */
const MAX_DOCUMENTS = 500;
const MAX_ANSWER_SIZE = 20 * 1024 * 1024;
const MAX_AGGREGATIONS = 5;
/** Limits for callers without a role, whose larger requests would delay everybody else. */
const MAX_STRANGER_REQUEST_SIZE = 64 * 1024;
const MAX_STRANGER_COMMIT_SIZE = 2 * 1024 * 1024;

interface Settings {
  documents: Documents;
  guard: Guard;
  identify: Identify;
}

/** Handles one kind of call. Returns pieces of JSON text, which together are the answer. */
type Call = (
  caller: Caller | null,
  body: Record<string, unknown>,
  parentName: string,
  isWanted: () => boolean,
) => Promise<string[]>;

/**
 * Keeps brackets and commas as pieces of their own, so that a large answer is not joined into one
 * string here: `a` and `b` become `[`, `a`, `,`, `b`, `]`.
 */
const asList = (entries: string[]) => [
  '[',
  ...entries.flatMap((entry, place) => (place === 0 ? entry : [',', entry])),
  ']',
];

/** Serves `POST /v1/<name of the root or of a document>:<call>`: commits, queries, aggregations and bulk reads. */
export function documentCalls({ documents, guard, identify }: Settings): Service {
  // Gives a member without braces, to be placed inside an object. It takes the time at the moment
  // of the call, so call it right after reading, with no await in between.
  const readTime = () => `"readTime":"${timeText(documents.timeOfAnswer())}"`;

  function permittedQuery(caller: Caller | null, parentName: string, structuredQuery: unknown): Query {
    const query = parseQuery(parentName, structuredQuery, !caller?.hasRole);
    const verdict = guard.query(caller, shapeOf(query), documents.find);
    // Charged before the verdict is enforced, so the guard's own reads count even when the query
    // is refused.
    chargeRules(verdict.reads);
    requirePermission(verdict);
    return query;
  }

  const calls: Record<string, Call> = {
    async batchGet(caller, body) {
      const names = asArray(body.documents);
      if (names.length > MAX_DOCUMENTS) {
        throw new Refusal('INVALID_ARGUMENT', `One call reads ${MAX_DOCUMENTS} documents at most.`);
      }
      const answers: string[] = [];
      const checkNext = sharedPermissionCheck();
      let size = 0;
      for (const name of names) {
        // Other work may run here, such as a commit. From the lookup below to the answer there is
        // no further await, so the document that the guard judged is the one sent, with a matching
        // time.
        if (size > 0) await nextTurn(!caller?.hasRole);
        const path = documentPathOf(name);
        const document = documents.find(path);
        const verdict = guard.read(caller, path, document, documents.find);
        chargeRules(verdict.reads);
        checkNext(verdict);
        charge(path, 1);
        const answer = document ? `"found":${wireText(document)}` : `"missing":${JSON.stringify(name)}`;
        answers.push(`{${answer},${readTime()}}`);
        size += answer.length;
        if (size > MAX_ANSWER_SIZE) throw new Refusal('RESOURCE_EXHAUSTED', 'These documents are too large.');
      }
      return asList(answers);
    },

    async commit(caller, body) {
      const { time, writeResults } = await documents.commit(caller, asArray(body.writes));
      return [JSON.stringify({ writeResults, commitTime: timeText(time) })];
    },

    async runQuery(caller, body, parentName, isWanted) {
      const query = permittedQuery(caller, parentName, body.structuredQuery);
      const results = await documents.run(query, isWanted);
      chargeQuery(query, results.length);
      const time = readTime();
      const answers = results.map((document) => `{"document":${wireText(document)},${time}}`);
      // An empty result still gives one entry, which holds only the time.
      return asList(answers.length > 0 ? answers : [`{${time}}`]);
    },

    async runAggregationQuery(caller, body, parentName, isWanted) {
      const { structuredQuery, aggregations } = asObject(body.structuredAggregationQuery);
      const query = permittedQuery(caller, parentName, structuredQuery);
      const aggregateFields = await aggregate(
        documents,
        query,
        asArray(aggregations).map(asObject),
        isWanted,
      );
      return [`[{"result":${JSON.stringify({ aggregateFields })},${readTime()}}]`];
    },
  };

  return async (request, response, url) => {
    const backlog = new Backlog(() => response.destroy());
    response.on('close', () => backlog.close());
    // The greedy first group reaches to the last colon, so a document's name may contain colons
    // itself: `/v1/a/b:c:runQuery` gives `a/b:c` and `runQuery`.
    const [, parentName, name] = /^\/v1\/(.+):(\w+)$/s.exec(decoded(url.pathname)) ?? [];
    // Looking at own properties only keeps inherited names such as `constructor` from counting as
    // calls.
    if (request.method !== 'POST' || !parentName || !name || !Object.hasOwn(calls, name)) {
      throw new Refusal('UNIMPLEMENTED', 'There is no such call.');
    }
    const caller = await identify(tokenOf(request));
    const isStranger = !caller?.hasRole;
    const maxStrangerSize = name === 'commit' ? MAX_STRANGER_COMMIT_SIZE : MAX_STRANGER_REQUEST_SIZE;
    // The caller has to be known by now, because the limit depends on the role: without one, 2 MB
    // for a commit and 64 KB for other calls, otherwise 10 MB.
    const body = await readJson(request, isStranger ? maxStrangerSize : MAX_REQUEST_SIZE, isStranger);
    const answer = await calls[name]!(caller, body, parentName, () => backlog.isOpen);
    backlog.add(answer.reduce((size, text) => size + text.length, 0));
    await sendCompressed(request, response, answer);
  };
}

/**
 * Returns the result of each aggregation by its alias. If fields are summed up or averaged, all results ignore the
 * documents that lack one of these fields.
 */
async function aggregate(
  documents: Documents,
  query: Query,
  aggregations: Record<string, unknown>[],
  isWanted: () => boolean,
) {
  if (aggregations.length > MAX_AGGREGATIONS) {
    throw new Refusal('INVALID_ARGUMENT', `One call works out ${MAX_AGGREGATIONS} figures at most.`);
  }
  const wanted = aggregations.map(({ alias, count, sum, avg }) => ({
    alias: asText(alias),
    field: count ? undefined : parseFieldPath(asObject(asObject(sum ?? avg).field).fieldPath),
    isMean: !sum,
  }));
  // Holds the same array objects as `wanted`, which lets `indexOf` below find a field's numbers by
  // identity.
  const fields = wanted.flatMap(({ field }) => (field ? [field] : []));
  const results = fields.length > 0 ? await documents.run(query, isWanted) : [];
  const numbers = fields.map((): Value[] => []);
  let complete = 0;
  // Release the documents one by one, since their parsed fields take additional memory.
  for (let document = results.pop(); document; document = results.pop()) {
    await nextTurn(query.isOfStranger);
    const values = fields.map((field) => readField(document!.fields, field));
    // A field that is null or text counts as present; only a missing one excludes the document.
    if (!values.every((value) => value !== undefined)) continue;
    complete++;
    // Values that are no numbers are skipped, yet their document still counts. With 4 and a text,
    // the count is 2, the sum 4 and the mean 4, not 2.
    for (const [index, value] of values.entries()) if (isNumber(value)) numbers[index]!.push(value);
  }
  const count = fields.length > 0 ? complete : await documents.count(query, isWanted);
  chargeCount(query, count);

  const answer = (field: string[] | undefined, isMean: boolean): Value => {
    if (!field) return { integerValue: String(count) };
    const summands = numbers[fields.indexOf(field)]!;
    // Starting from the integer 0 makes the sum of nothing 0, while the mean of nothing is null.
    // With 4 and 1.5, the total is 5.5 and the mean 2.75.
    const total = summands.reduce(add, { integerValue: '0' });
    if (!isMean) return total;
    return summands.length > 0 ? double(numberIn(total) / summands.length) : { nullValue: null };
  };
  return Object.fromEntries(wanted.map(({ alias, field, isMean }) => [alias, answer(field, isMean)]));
}

/**
 * Turns a malformed percent escape into a refusal, in place of the `URIError` that
 * `decodeURIComponent` throws.
 */
function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    throw new Refusal('INVALID_ARGUMENT', 'Not a valid address.');
  }
}
