import type { ServerResponse } from 'node:http';
import { Backlog } from '../../backlog';
import type { HttpResponse } from '../../http';

/** The client is told to give up on a server that has been silent for one and a half times this long. */
export const KEEP_ALIVE = 15_000;
/** How often `tick` must be called: half a keep-alive of silence plus one tick stay below the limit. */
export const TICK = 5_000;

/** A client that takes nothing for so long has gone. */
const PATIENCE = 60_000;
/** The browser keeps the whole text of an answer in memory, so an answer ends after this many characters. */
const LONGEST_ANSWER = 4_000_000;
const LONGEST_CHUNK = 250_000;
/** So many milliseconds are spent on writing at once. */
const LONGEST_TURN = 5;
/** Above the longest answer, because it is the end of an answer that makes a quiet client confirm. */
const FULL = 2 * LONGEST_ANSWER;

const HEADERS = {
  'Content-Type': 'text/plain; charset=utf-8',
  'X-Content-Type-Options': 'nosniff',
  'Cache-Control': 'no-store',
  'X-Accel-Buffering': 'no',
};

/** The length counts characters as the browser's strings do, not bytes. */
const frame = (text: string) => `${text.length}\n${text}`;

/** Answers a request of the transport that expects exactly one text. */
export function answer(response: HttpResponse, content: unknown): void {
  response.writeHead(200, HEADERS);
  response.end(frame(JSON.stringify(content)));
}

/**
 * The messages from the server to one client. They are numbered, and kept until the client confirms them: when a
 * connection breaks, the next one begins where the client stopped.
 */
export class Outbox {
  /** Those that have something to write. */
  static readonly #ofStaff = new Set<Outbox>();
  static readonly #ofStrangers = new Set<Outbox>();

  #kept: string[] = [];
  #firstKept = 1;
  #next = 1;
  readonly #backlog: Backlog;
  #reader: { response: ServerResponse; longPolling: boolean; written: number; blocked: boolean } | undefined;
  #lastWritten = Number.NEGATIVE_INFINITY;
  #lastRead = performance.now();
  /** Somebody of the staff, who is written to before all others. */
  isOfStaff = false;
  #waiting: (() => void)[] = [];

  /** Messages that a client leaves lying for too long, or too many of them, are dropped together with the client. */
  constructor(drop: () => void) {
    this.#backlog = new Backlog(drop);
  }

  /** What the client compares with its own state after each of its messages. */
  get state(): [hasReader: number, lastSent: number, unconfirmed: number] {
    return [this.#reader ? 1 : 0, this.#next - 1, this.#backlog.size];
  }

  /** Takes one message as JSON text, so that a text made once can go to many clients. */
  send(message: string): void {
    this.#keep(`[${message}]`);
  }

  /** The client has everything up to this number. */
  confirm(id: number): void {
    const confirmed = this.#kept.splice(0, Math.max(0, id - this.#firstKept + 1));
    this.#backlog.remove(confirmed.reduce((size, message) => size + message.length, 0));
    this.#firstKept += confirmed.length;
    this.#next = Math.max(this.#next, this.#firstKept);
    if (this.#backlog.size < FULL) this.#releaseWaiting();
  }

  /** Settles as soon as the client has taken enough for the server to prepare more. */
  room(): Promise<void> {
    return this.#backlog.size < FULL
      ? Promise.resolve()
      : new Promise((resolve) => this.#waiting.push(resolve));
  }

  /** Writes into this answer from now on, beginning with all that the client has not confirmed. */
  writeTo(response: HttpResponse, longPolling: boolean): void {
    this.#reader?.response.end();
    // Both kinds of response write alike, but their overloads do not combine.
    const reader = { response: response as ServerResponse, longPolling, written: 0, blocked: false };
    this.#reader = reader;
    this.#next = this.#firstKept;
    reader.response.writeHead(200, HEADERS);
    reader.response.on('error', () => reader.response.destroy());
    reader.response.on('close', () => {
      if (this.#reader === reader) this.#reader = undefined;
    });
    reader.response.on('drain', () => {
      reader.blocked = false;
      this.#write();
    });
    // A client that hears nothing at once takes the network for one that holds answers back.
    if (!longPolling && this.#kept.length === 0) this.#keep('["noop"]');
    this.#write();
  }

  /** Keeps a silent connection alive, and tells whether the client is still there. */
  tick(): boolean {
    const now = performance.now();
    if (this.#reader && !this.#reader.blocked) {
      this.#lastRead = now;
      if (now - this.#lastWritten > KEEP_ALIVE / 2) this.#keep('["noop"]');
    }
    return now - this.#lastRead < PATIENCE;
  }

  close(): void {
    this.#backlog.close();
    this.#reader?.response.end();
    this.#reader = undefined;
    this.#releaseWaiting();
  }

  #keep(message: string): void {
    this.#kept.push(message);
    this.#backlog.add(message.length);
    // What is sent in one go travels in one piece.
    if (Outbox.#ofStaff.size + Outbox.#ofStrangers.size === 0) setImmediate(Outbox.#writeAll);
    (this.isOfStaff ? Outbox.#ofStaff : Outbox.#ofStrangers).add(this);
  }

  /** When hundreds follow the same document, everybody else has a turn between them. */
  static #writeAll(this: void): void {
    const turnEnds = performance.now() + LONGEST_TURN;
    for (const waiting of [Outbox.#ofStaff, Outbox.#ofStrangers]) {
      for (const outbox of waiting) {
        if (performance.now() > turnEnds) return void setImmediate(Outbox.#writeAll);
        waiting.delete(outbox);
        outbox.#write();
      }
    }
  }

  #write(): void {
    const reader = this.#reader;
    if (!reader) return;
    while (!reader.blocked && reader.written < LONGEST_ANSWER) {
      const text = this.#nextChunk();
      if (!text) break;
      reader.blocked = !reader.response.write(frame(text));
      reader.written += text.length;
      this.#lastWritten = performance.now();
    }
    const complete =
      reader.longPolling && reader.written > 0 && this.#next === this.#firstKept + this.#kept.length;
    if (complete || reader.written >= LONGEST_ANSWER) {
      this.#reader = undefined;
      this.#lastRead = performance.now();
      reader.response.end();
    }
  }

  #nextChunk(): string | undefined {
    const entries: string[] = [];
    let length = 0;
    for (; length < LONGEST_CHUNK; this.#next++) {
      const message = this.#kept[this.#next - this.#firstKept];
      if (message === undefined) break;
      entries.push(`[${this.#next},${message}]`);
      length += message.length;
    }
    return entries.length ? `[${entries.join()}]` : undefined;
  }

  #releaseWaiting(): void {
    for (const release of this.#waiting.splice(0)) release();
  }
}
