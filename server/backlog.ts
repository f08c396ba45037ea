import { getHeapStatistics } from 'node:v8';

/**
 * Limit for the data that is buffered for all clients together, in bytes. Each character of text counts as one byte.
 */
export const MAX_BUFFERED_SIZE = getHeapStatistics().heap_size_limit / 10;
/** How long the buffered data may exceed `MAX_BUFFERED_SIZE` before clients are dropped, in ms. */
const GRACE_PERIOD = 1_000;

const backlogs = new Set<Backlog>();
let bufferedSize = 0;
let isDropScheduled = false;
let waitingForRoom: (() => void)[] = [];

/**
 * Size of the data that is buffered for one request or stream. If all of them together exceed `MAX_BUFFERED_SIZE` for
 * too long, the clients with the most data are dropped.
 */
export class Backlog {
  #size = 0;

  constructor(readonly drop: () => void) {
    backlogs.add(this);
  }

  get size(): number {
    return this.#size;
  }

  /** Whether data may still be buffered for this client: until it is done, has disconnected or was dropped. */
  get isOpen(): boolean {
    return backlogs.has(this);
  }

  add(size: number): void {
    if (!this.isOpen) return;
    this.#size += size;
    bufferedSize += size;
    if (hasRoom() || isDropScheduled) return;
    isDropScheduled = true;
    setTimeout(dropLargest, GRACE_PERIOD);
  }

  remove(size: number): void {
    if (!this.isOpen) return;
    this.#size -= size;
    bufferedSize -= size;
    if (!hasRoom()) return;
    for (const resume of waitingForRoom) resume();
    waitingForRoom = [];
  }

  /** Stops counting the data of this request or stream. Call this when the client is done or has disconnected. */
  close(): void {
    this.remove(this.#size);
    backlogs.delete(this);
  }
}

export const hasRoom = (): boolean => bufferedSize <= MAX_BUFFERED_SIZE;

/** Resolves when there is room to prepare a large answer. */
export const waitForRoom = (): Promise<void> | undefined =>
  hasRoom() ? undefined : new Promise((resume) => waitingForRoom.push(resume));

function dropLargest(): void {
  isDropScheduled = false;
  for (const backlog of [...backlogs].sort((a, b) => b.size - a.size)) {
    if (hasRoom()) return;
    backlog.close();
    backlog.drop();
  }
}
