import type { ServerResponse } from 'node:http';
import { Backlog } from '../../backlog';
import type { HttpResponse } from '../../http';

/** How often the client expects a message, in ms. It gives up after one and a half times as long. */
export const KEEP_ALIVE = 15_000;
/** How often to call `tick`, in ms: less than half of `KEEP_ALIVE`, so that no message is late. */
export const TICK_INTERVAL = 5_000;

/** Timeout for clients that read nothing, in ms. */
const READ_TIMEOUT = 60_000;
/**
 * Length at which an answer ends and the client requests the next one, in characters: the browser keeps the whole text
 * in memory.
 */
const MAX_ANSWER_LENGTH = 4_000_000;
const MAX_CHUNK_LENGTH = 250_000;
/** How long the server writes to clients before other work gets a turn, in ms. */
const MAX_TURN_TIME = 5;
/**
 * Limit of unconfirmed messages, in characters. It must exceed `MAX_ANSWER_LENGTH`, since a client may confirm messages
 * only when an answer ends.
 */
const MAX_UNCONFIRMED_LENGTH = 2 * MAX_ANSWER_LENGTH;

const HEADERS = {
  'Content-Type': 'text/plain; charset=utf-8',
  'X-Content-Type-Options': 'nosniff',
  'Cache-Control': 'no-store',
  'X-Accel-Buffering': 'no',
};

/** Puts the length before a text, counted in UTF-16 units as the browser does, not in bytes. */
const frame = (text: string) => `${text.length}\n${text}`;

/** Sends a complete answer that consists of a single JSON text. */
export function answer(response: HttpResponse, content: unknown): void {
  response.writeHead(200, HEADERS);
  response.end(frame(JSON.stringify(content)));
}

/**
 * The messages from the server to one client. They are numbered, and kept until the client confirms them. After a lost
 * connection, the next one begins with the first unconfirmed message.
 */
export class Outbox {
  /** Outboxes with messages to write. Those of staff are written first. */
  static readonly #ofStaff = new Set<Outbox>();
  static readonly #ofStrangers = new Set<Outbox>();

  #kept: string[] = [];
  #firstKept = 1;
  #next = 1;
  readonly #backlog: Backlog;
  #reader: { response: ServerResponse; longPolling: boolean; written: number; blocked: boolean } | undefined;
  #lastWritten = Number.NEGATIVE_INFINITY;
  #lastRead = performance.now();
  /** Whether the client is a member of staff. The server sends messages to staff first, and then to all others. */
  isOfStaff = false;
  #waiting: (() => void)[] = [];

  /** Calls `drop` if the clients together leave too much data unread, and this one is among those with the most. */
  constructor(drop: () => void) {
    this.#backlog = new Backlog(drop);
  }

  /**
   * The server's answer when the client posts messages, except for the first time. The client compares it with its own
   * state.
   */
  get state(): [hasReader: number, lastSent: number, unconfirmed: number] {
    return [this.#reader ? 1 : 0, this.#next - 1, this.#backlog.size];
  }

  /** Takes a message as JSON text, so that the same text can go to many clients. */
  send(message: string): void {
    this.#keep(`[${message}]`);
  }

  /** Forgets the messages up to this one, which the client has received. */
  confirm(id: number): void {
    const confirmed = this.#kept.splice(0, Math.max(0, id - this.#firstKept + 1));
    this.#backlog.remove(confirmed.reduce((size, message) => size + message.length, 0));
    this.#firstKept += confirmed.length;
    this.#next = Math.max(this.#next, this.#firstKept);
    if (this.#backlog.size < MAX_UNCONFIRMED_LENGTH) this.#releaseWaiting();
  }

  /** Resolves once the client has read enough for the server to prepare more. */
  room(): Promise<void> {
    return this.#backlog.size < MAX_UNCONFIRMED_LENGTH
      ? Promise.resolve()
      : new Promise((resolve) => this.#waiting.push(resolve));
  }

  /**
   * Sends messages to the client in this HTTP response from now on. Begins with those that the client has not
   * confirmed.
   */
  writeTo(response: HttpResponse, longPolling: boolean): void {
    this.#reader?.response.end();
    // The cast is safe: this class uses HTTP/1.1 and HTTP/2 responses in the same way. TypeScript cannot combine their
    // overloads.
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
    // Send something at once: otherwise the client assumes that a proxy buffers answers.
    if (!longPolling && this.#kept.length === 0) this.#keep('["noop"]');
    this.#write();
  }

  /** Keeps a silent connection alive. Returns whether the client has read anything lately. */
  tick(): boolean {
    const now = performance.now();
    if (this.#reader && !this.#reader.blocked) {
      this.#lastRead = now;
      if (now - this.#lastWritten > KEEP_ALIVE / 2) this.#keep('["noop"]');
    }
    return now - this.#lastRead < READ_TIMEOUT;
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
    // Wait a moment, to write several messages at once.
    if (Outbox.#ofStaff.size + Outbox.#ofStrangers.size === 0) setImmediate(Outbox.#writeAll);
    (this.isOfStaff ? Outbox.#ofStaff : Outbox.#ofStrangers).add(this);
  }

  /** Writes to all waiting clients, staff first. If this takes long, other work gets a turn in between. */
  static #writeAll(this: void): void {
    const turnEnds = performance.now() + MAX_TURN_TIME;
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
    while (!reader.blocked && reader.written < MAX_ANSWER_LENGTH) {
      const text = this.#nextChunk();
      if (!text) break;
      reader.blocked = !reader.response.write(frame(text));
      reader.written += text.length;
      this.#lastWritten = performance.now();
    }
    const complete =
      reader.longPolling && reader.written > 0 && this.#next === this.#firstKept + this.#kept.length;
    if (complete || reader.written >= MAX_ANSWER_LENGTH) {
      this.#reader = undefined;
      this.#lastRead = performance.now();
      reader.response.end();
    }
  }

  #nextChunk(): string | undefined {
    const entries: string[] = [];
    let length = 0;
    for (; length < MAX_CHUNK_LENGTH; this.#next++) {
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
