/*
 * Turns the text of the rules into a function that answers whether a caller may act on one file.
 * The rules are read once; each call then builds `request` with the incoming file and `resource`
 * with the stored one, and returns `allowed` from the verdict.
 */
import type { FileGuard, FileRecord } from '../files/model';
import { callerValue } from './caller-value';
import { fileFunctions } from './functions';
import { readRules } from './ruleset';
import { fromJson, mapOf, type RuleValue, Timestamp } from './values';

/** The access rules for files, from `storage.rules`. */
export function fileGuard(source: string): FileGuard {
  const rules = readRules(source, { file: 'storage.rules', service: 'firebase.storage' }, fileFunctions);

  return (caller, action, path, { before, after }, lookup) => {
    const names = path.split('/').filter((name) => name !== '');
    // `Date.now()` counts milliseconds, so times 1000 it gives microseconds: 5 ms become 5000.
    const request = mapOf({
      auth: callerValue(caller),
      time: new Timestamp(Date.now() * 1000),
      resource: fileValue(after),
    });
    return rules(action, ['b', 'local', 'o', ...names], { request, resource: fileValue(before) }, lookup)
      .allowed;
  };
}

const fileValue = (file: FileRecord | undefined): RuleValue =>
  file
    ? mapOf({
        name: file.path,
        size: BigInt(file.size),
        contentType: file.contentType,
        metadata: fromJson(file.metadata),
        timeCreated: new Timestamp(file.created * 1000),
        updated: new Timestamp(file.updated * 1000),
      })
    : null;
