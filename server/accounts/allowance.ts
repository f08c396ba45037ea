import { isIPv6 } from 'node:net';
import type { HttpRequest } from '../http';

/** Lets each key (an address, an account) do something so many times at once, and then once every so often. */
export function allowance(atOnce: number, everyMs: number) {
  /** For each key the time at which everything it has used is given back. */
  const restored = new Map<string, number>();

  return {
    /** Whether there was one left, which is now used. */
    take(key: string): boolean {
      const now = Date.now();
      if (restored.size > 10_000) {
        for (const [old, time] of restored) if (time <= now) restored.delete(old);
      }
      const next = Math.max(restored.get(key) ?? 0, now) + everyMs;
      if (next > now + atOnce * everyMs) return false;
      restored.set(key, next);
      return true;
    },
    giveBack(key: string): void {
      restored.set(key, (restored.get(key) ?? 0) - everyMs);
    },
  };
}

/** Where a request comes from. Whoever has one IPv6 address has the other 2^64 of its network as well. */
export function addressOf(request: HttpRequest): string {
  const address = request.socket?.remoteAddress ?? '';
  return isIPv6(address) && !address.includes('.') ? address.split(':').slice(0, 4).join(':') : address;
}
