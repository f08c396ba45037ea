// Polyfills for browsers that get no more updates: on phones with iOS 15, tablets with iOS 16 and tills with Windows 7.
// Import this before anything else.

/** The methods must not be enumerable, or `for...in` loops would find them. */
function polyfill<T extends object>(place: T, methods: Partial<Pick<T, keyof T>> & ThisType<T>) {
  for (const [name, value] of Object.entries(methods))
    if (!(name in place)) Object.defineProperty(place, name, { value, writable: true, configurable: true });
}

polyfill(Element.prototype, {
  checkVisibility() {
    return this.getClientRects().length > 0;
  },
});

polyfill(URL, {
  canParse(address, base) {
    try {
      return Boolean(new URL(address, base));
    } catch {
      return false;
    }
  },
});

polyfill(AbortSignal, {
  timeout(milliseconds) {
    const silence = new AbortController();
    setTimeout(() => silence.abort(), milliseconds);
    return silence.signal;
  },
});

polyfill(Array.prototype, {
  toSorted(compare) {
    return [...this].sort(compare);
  },
  toReversed() {
    return [...this].reverse();
  },
  toSpliced(...change: [start: number, deleteCount: number, ...items: unknown[]]) {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with(place, value) {
    const copy = [...this];
    copy[place < 0 ? place + copy.length : place] = value;
    return copy;
  },
});
