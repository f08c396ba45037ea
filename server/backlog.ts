import { getHeapStatistics } from 'node:v8';

/** So much may be held in memory for clients that have not finished sending or taking it, all together. */
export const MOST_HELD = getHeapStatistics().heap_size_limit / 10;
/** How long the clients are given then to finish, in milliseconds. */
const PATIENCE = 1_000;

const backlogs = new Set<Backlog>();
let held = 0;
let lastCall = false;
let waiting: (() => void)[] = [];

/**
 * What is held for one client. Whoever asks for much and reads nothing, or begins long requests and never ends them,
 * would take the memory from everybody: when it becomes too much, nothing large is prepared any more, and those who
 * leave most lying are dropped. (Backpressure)
 */
export class Backlog {
  #size = 0;

  constructor(readonly drop: () => void) {
    backlogs.add(this);
  }

  get size(): number {
    return this.#size;
  }

  /** Whether the client is still there. */
  get isOpen(): boolean {
    return backlogs.has(this);
  }

  add(size: number): void {
    if (!this.isOpen) return;
    this.#size += size;
    held += size;
    if (isRoom() || lastCall) return;
    lastCall = true;
    setTimeout(dropLargest, PATIENCE);
  }

  remove(size: number): void {
    if (!this.isOpen) return;
    this.#size -= size;
    held -= size;
    if (!isRoom()) return;
    for (const goOn of waiting) goOn();
    waiting = [];
  }

  /** All is done, or will never be. */
  close(): void {
    this.remove(this.#size);
    backlogs.delete(this);
  }
}

export const isRoom = (): boolean => held <= MOST_HELD;

/** Settles when there is room to prepare something large. */
export const room = (): Promise<void> | undefined =>
  isRoom() ? undefined : new Promise((goOn) => waiting.push(goOn));

function dropLargest(): void {
  lastCall = false;
  for (const backlog of [...backlogs].sort((a, b) => b.size - a.size)) {
    if (isRoom()) return;
    backlog.close();
    backlog.drop();
  }
}
