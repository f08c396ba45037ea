import type { Refusal } from './refusal';

/**
 * Runs one task at a time for each key (an account, an address) and queues the others, so that a busy key delays no
 * other. Throws if a key already has `maxPending` tasks.
 */
export function oneAtATime(maxPending: number, tooMany: () => Refusal) {
  const pending = new Map<string, Promise<unknown>[]>();

  return async <Result>(key: string, task: () => Promise<Result>): Promise<Result> => {
    const earlier = pending.get(key) ?? [];
    if (earlier.length >= maxPending) throw tooMany();
    const result = Promise.resolve(earlier.at(-1)).then(task, task);
    pending.set(key, [...earlier, result]);
    try {
      return await result;
    } finally {
      const rest = pending.get(key)!.filter((other) => other !== result);
      if (rest.length > 0) pending.set(key, rest);
      else pending.delete(key);
    }
  };
}
