/**
 * Rate limit: lets each key (an address, an account) do something so many times at once, then once every so often. It goes by
 * a clock that nobody can set: after an hour with a wrong date, all who had signed in would be refused until that date.
 */
export function allowance(atOnce: number, everyMs: number) {
  /** For each key the time at which everything it has used is given back. */
  const restored = new Map<string, number>();
  let tidyAt = 10_000;

  return {
    /** Whether there was one left, or so many, which are now used. */
    take(key: string, count = 1): boolean {
      const now = Math.floor(performance.now());
      if (restored.size > tidyAt) {
        for (const [old, time] of restored) if (time <= now) restored.delete(old);
        tidyAt = 10_000 + 2 * restored.size;
      }
      const next = Math.max(restored.get(key) ?? 0, now) + count * everyMs;
      if (next > now + atOnce * everyMs) return false;
      restored.set(key, next);
      return true;
    },
    giveBack(key: string): void {
      restored.set(key, (restored.get(key) ?? 0) - everyMs);
    },
  };
}
