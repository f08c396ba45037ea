/**
 * Rate limiter: each key (an address, an account) may do something `maxBurst` times, then once every `everyMs`. It uses
 * a monotonic clock. With the machine's date, a correction by a day could lock users out for a day.
 */
export function rateLimiter(maxBurst: number, everyMs: number) {
  /** When each key, such as an IP address, will have its full number of attempts again. */
  const fullAgainAt = new Map<string, number>();
  let cleanUpAt = 10_000;

  return {
    /** Uses `count` attempts. Returns false if too few are left. */
    take(key: string, count = 1): boolean {
      const now = Math.floor(performance.now());
      if (fullAgainAt.size > cleanUpAt) {
        for (const [old, time] of fullAgainAt) if (time <= now) fullAgainAt.delete(old);
        cleanUpAt = 10_000 + 2 * fullAgainAt.size;
      }
      const next = Math.max(fullAgainAt.get(key) ?? 0, now) + count * everyMs;
      if (next > now + maxBurst * everyMs) return false;
      fullAgainAt.set(key, next);
      return true;
    },
    giveBack(key: string): void {
      fullAgainAt.set(key, (fullAgainAt.get(key) ?? 0) - everyMs);
    },
  };
}
