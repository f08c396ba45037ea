import { getHeapStatistics } from 'node:v8';

/** So much may lie ready, all together, for clients that have not taken it yet. */
export const MOST_UNTAKEN = getHeapStatistics().heap_size_limit / 10;
/** How long the clients are given then to take what is theirs, in milliseconds. */
const PATIENCE = 1_000;

const backlogs = new Set<Backlog>();
let untaken = 0;
let lastCall = false;
let waiting: (() => void)[] = [];

/**
 * What has been prepared for one client. Whoever asks for much and reads nothing would take the memory from everybody:
 * when too much lies about, nothing large is prepared any more, and those who leave most are dropped.
 */
export class Backlog {
  #size = 0;

  constructor(readonly drop: () => void) {
    backlogs.add(this);
  }

  get size(): number {
    return this.#size;
  }

  add(size: number): void {
    if (!backlogs.has(this)) return;
    this.#size += size;
    untaken += size;
    if (isRoom() || lastCall) return;
    lastCall = true;
    setTimeout(dropLargest, PATIENCE);
  }

  taken(size: number): void {
    this.#size -= size;
    untaken -= size;
    if (!isRoom()) return;
    for (const goOn of waiting) goOn();
    waiting = [];
  }

  /** Nobody will take the rest. */
  close(): void {
    if (backlogs.delete(this)) this.taken(this.#size);
  }
}

export const isRoom = (): boolean => untaken <= MOST_UNTAKEN;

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
