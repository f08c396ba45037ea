// What the pages ask for and some browsers will never know: a guest's phone that ends with iOS 15, a tablet that ends with iOS 16,
// a till with Windows 7. Has to be there before anything else of a page.

/** A method is no content: whoever goes through a list does not come across it. */
function teach<T extends object>(place: T, methods: Partial<Pick<T, keyof T>> & ThisType<T>) {
  for (const [name, value] of Object.entries(methods))
    if (!(name in place)) Object.defineProperty(place, name, { value, writable: true, configurable: true });
}

teach(Element.prototype, {
  checkVisibility() {
    return this.getClientRects().length > 0;
  },
});

teach(URL, {
  canParse(address, base) {
    try {
      return Boolean(new URL(address, base));
    } catch {
      return false;
    }
  },
});

teach(AbortSignal, {
  timeout(milliseconds) {
    const silence = new AbortController();
    setTimeout(() => silence.abort(), milliseconds);
    return silence.signal;
  },
});

teach(Array.prototype, {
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
