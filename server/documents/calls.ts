import { Backlog } from '../backlog';
import type { Caller, Identify } from '../caller';
import { readJson, type Service, sendCompressed, tokenOf } from '../http';
import { Refusal } from '../refusal';
import { nextTurn } from '../turns';
import { charge, chargeCount, chargeQuery, chargeRules } from './charge';
import type { Documents, Guard, Query, Value } from './model';
import { demand, demandTogether } from './permission';
import { shapeOf } from './queries/matching';
import { parseQuery } from './queries/parse-query';
import { parseFieldPath, readField } from './values/field-paths';
import { documentPathOf } from './values/names';
import { add, double, isNumber, numberIn } from './values/numbers';
import { asArray, asObject, asText } from './values/parse-value';
import { timeText } from './values/times';
import { wireText } from './values/wire';

const LARGEST_REQUEST = 10 * 1024 * 1024;
/** As many as a transaction can write. */
const MOST_DOCUMENTS = 500;
const LARGEST_ANSWER = 20 * 1024 * 1024;
const MOST_AGGREGATIONS = 5;
/** Reading more keeps everybody else waiting, which no passer-by may do. The largest document can be written. */
const LARGEST_OF_STRANGERS = 64 * 1024;
const LARGEST_COMMIT_OF_STRANGERS = 2 * 1024 * 1024;

interface Settings {
  documents: Documents;
  guard: Guard;
  identify: Identify;
}

/** Answers with JSON, in texts that follow each other: results in bulk lie in the store as such. */
type Call = (
  caller: Caller | null,
  body: Record<string, unknown>,
  parentName: string,
  isWanted: () => boolean,
) => Promise<string[]>;

const asList = (entries: string[]) => [
  '[',
  ...entries.flatMap((entry, place) => (place === 0 ? entry : [',', entry])),
  ']',
];

/** Serves `POST /v1/<name of the root or of a document>:<call>`: transactions, counts, and reading in bulk. */
export function documentCalls({ documents, guard, identify }: Settings): Service {
  const readTime = () => `"readTime":"${timeText(documents.timeOfAnswer())}"`;

  function permittedQuery(caller: Caller | null, parentName: string, structuredQuery: unknown): Query {
    const query = parseQuery(parentName, structuredQuery, !caller?.hasRole);
    const verdict = guard.query(caller, shapeOf(query), documents.find);
    chargeRules(verdict.reads);
    demand(verdict);
    return query;
  }

  const calls: Record<string, Call> = {
    async batchGet(caller, body) {
      const names = asArray(body.documents);
      if (names.length > MOST_DOCUMENTS) {
        throw new Refusal('INVALID_ARGUMENT', `One call reads ${MOST_DOCUMENTS} documents at most.`);
      }
      const answers: string[] = [];
      const demandNext = demandTogether();
      let size = 0;
      for (const name of names) {
        if (size > 0) await nextTurn(!caller?.hasRole);
        const path = documentPathOf(name);
        const document = documents.find(path);
        const verdict = guard.read(caller, path, document, documents.find);
        chargeRules(verdict.reads);
        demandNext(verdict);
        charge(path, 1);
        const answer = document ? `"found":${wireText(document)}` : `"missing":${JSON.stringify(name)}`;
        answers.push(`{${answer},${readTime()}}`);
        size += answer.length;
        if (size > LARGEST_ANSWER) throw new Refusal('RESOURCE_EXHAUSTED', 'These documents are too large.');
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
    const [, parentName, name] = /^\/v1\/(.+):(\w+)$/s.exec(decoded(url.pathname)) ?? [];
    if (request.method !== 'POST' || !parentName || !name || !Object.hasOwn(calls, name)) {
      throw new Refusal('UNIMPLEMENTED', 'There is no such call.');
    }
    const caller = await identify(tokenOf(request));
    const isStranger = !caller?.hasRole;
    const largest = name === 'commit' ? LARGEST_COMMIT_OF_STRANGERS : LARGEST_OF_STRANGERS;
    const body = await readJson(request, isStranger ? largest : LARGEST_REQUEST, isStranger);
    const answer = await calls[name]!(caller, body, parentName, () => backlog.isOpen);
    backlog.add(answer.reduce((size, text) => size + text.length, 0));
    await sendCompressed(request, response, answer);
  };
}

/**
 * Answers each aggregation under its alias. Where fields are summed up, only documents that have them all are counted.
 * The documents are only read when their fields matter.
 */
async function aggregate(
  documents: Documents,
  query: Query,
  aggregations: Record<string, unknown>[],
  isWanted: () => boolean,
) {
  if (aggregations.length > MOST_AGGREGATIONS) {
    throw new Refusal('INVALID_ARGUMENT', `One call works out ${MOST_AGGREGATIONS} figures at most.`);
  }
  const wanted = aggregations.map(({ alias, count, sum, avg }) => ({
    alias: asText(alias),
    field: count ? undefined : parseFieldPath(asObject(asObject(sum ?? avg).field).fieldPath),
    isMean: !sum,
  }));
  const fields = wanted.flatMap(({ field }) => (field ? [field] : []));
  const results = fields.length > 0 ? await documents.run(query, isWanted) : [];
  const numbers = fields.map((): Value[] => []);
  let complete = 0;
  // One by one, and each is let go: a document whose fields have been read takes ten times the memory of its text.
  for (let document = results.pop(); document; document = results.pop()) {
    await nextTurn(query.isOfStranger);
    const values = fields.map((field) => readField(document!.fields, field));
    if (!values.every((value) => value !== undefined)) continue;
    complete++;
    for (const [index, value] of values.entries()) if (isNumber(value)) numbers[index]!.push(value);
  }
  const count = fields.length > 0 ? complete : await documents.count(query, isWanted);
  chargeCount(query, count);

  const answer = (field: string[] | undefined, isMean: boolean): Value => {
    if (!field) return { integerValue: String(count) };
    const summands = numbers[fields.indexOf(field)]!;
    const total = summands.reduce(add, { integerValue: '0' });
    if (!isMean) return total;
    return summands.length > 0 ? double(numberIn(total) / summands.length) : { nullValue: null };
  };
  return Object.fromEntries(wanted.map(({ alias, field, isMean }) => [alias, answer(field, isMean)]));
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    throw new Refusal('INVALID_ARGUMENT', 'Not a valid address.');
  }
}
