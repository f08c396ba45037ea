/*
 * Turns the text of the access rules into a guard for reads, queries and writes. The rules are
 * read once; each call then builds `request` and `resource`, puts the path under the database root
 * and evaluates one method with the lookups it was given.
 */
import type { Caller } from '../caller';
import type { Guard, QueryShape } from '../documents/model';
import { callerValue } from './caller-value';
import { documentFunctions } from './functions';
import { queriedDocument } from './queried-document';
import { ANY_DEPTH, ANY_NAME, type RequestedPath, readRules } from './ruleset';
import { documentValue } from './run';
import { mapOf, type RuleValue, Timestamp } from './values';

/** The access rules for documents, from `firestore.rules`. */
export function documentGuard(source: string): Guard {
  const rules = readRules(source, { file: 'firestore.rules', service: 'cloud.firestore' }, documentFunctions);

  return {
    read: (caller, path, document, lookup) =>
      rules('get', fullPath(path), { request: request(caller), resource: documentValue(document) }, lookup),

    query(caller, shape, lookup) {
      // Without a limit the rules see null, not a missing field.
      const query = mapOf({ limit: shape.limit === undefined ? null : BigInt(shape.limit) });
      // A query is judged by its shape, before there is a document to show as `resource`.
      const known = { request: request(caller, { query }), resource: queriedDocument(shape) };
      return rules('list', queriedPath(shape), known, lookup);
    },

    write(caller, { path, before, after }, lookup, lookupAfter) {
      // A missing `after` means delete, whatever `before` holds.
      const method = !after ? 'delete' : before ? 'update' : 'create';
      const known = {
        request: request(caller, { resource: documentValue(after) }),
        resource: documentValue(before),
      };
      return rules(method, fullPath(path), known, lookup, lookupAfter);
    },
  };
}

/**
 * Timestamps count microseconds, hence the factor of 1000.
 */
const request = (caller: Caller | null, more: Record<string, RuleValue> = {}) =>
  mapOf({ auth: callerValue(caller), time: new Timestamp(Date.now() * 1000), ...more });

const ROOT = ['databases', '(default)', 'documents'];

/**
 * Splitting an empty path would add an empty segment, so it maps to the root itself.
 */
const fullPath = (path: string) => (path === '' ? ROOT : [...ROOT, ...path.split('/')]);

/**
 * A group matches at any depth below the path, a plain collection only directly under it.
 */
const queriedPath = ({ path, group }: QueryShape): RequestedPath =>
  group === undefined ? [...fullPath(path), ANY_NAME] : [...fullPath(path), ANY_DEPTH, group, ANY_NAME];
