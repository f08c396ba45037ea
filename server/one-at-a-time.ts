import type { Refusal } from './refusal';

/**
 * Has one task at a time done for each (an account, an address), and the next ones wait for it: whoever wants much
 * holds up nobody else. More than `mostWaiting` are refused. (Queue, mutex)
 */
export function oneAtATime(mostWaiting: number, tooMany: () => Refusal) {
  const waiting = new Map<string, Promise<unknown>[]>();

  return async <Result>(whose: string, task: () => Promise<Result>): Promise<Result> => {
    const before = waiting.get(whose) ?? [];
    if (before.length >= mostWaiting) throw tooMany();
    const result = Promise.resolve(before.at(-1)).then(task, task);
    waiting.set(whose, [...before, result]);
    try {
      return await result;
    } finally {
      const rest = waiting.get(whose)!.filter((other) => other !== result);
      if (rest.length > 0) waiting.set(whose, rest);
      else waiting.delete(whose);
    }
  };
}
