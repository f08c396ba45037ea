import { Backlog } from '../../backlog';
import { parseJson } from '../../parse-json';
import { asRefusal, type Refusal } from '../../refusal';
import { Outbox } from './outbox';

/** The functions with which a service answers a client that has opened a stream. */
export interface Channel {
  /** Sends one message, given as JSON text. */
  send(message: string): void;
  /** Ends the stream with an error, once every message that has arrived is answered. */
  end(refusal: Refusal): void;
  /** Marks the client as staff: it may send larger messages and open more streams, and gets its answers first. */
  trust(): void;
}

/** The functions with which a service handles a client's stream of messages. */
export interface Stream {
  /**
   * Receives the client's messages one after the other. If it throws, the stream ends and no later message follows. An
   * unreadable or too long message is `undefined`.
   */
  receive(message: unknown): Promise<void> | void;
  /** Called when the stream has ended, on either side. */
  close(): void;
}

/** Messages are percent-encoded: the largest commit of 10 MB can grow to three times that. */
const MAX_MESSAGE_LENGTH = 32_000_000;
const MAX_STRANGER_MESSAGE_LENGTH = 1_000_000;
/** While this many messages of one client wait to be handled, the server reads no more of its requests. */
const MAX_WAITING = 10;
/**
 * How many messages may wait for an earlier one that is still missing. A browser sends several requests at once, and
 * they can arrive in any order.
 */
const MAX_EARLY = 1_000;

/** One client's stream, across all its HTTP requests. */
export class Session implements Channel {
  readonly outbox = new Outbox(() => this.close());
  isTrusted = false;
  /** Size of the client's messages that are not handled yet. */
  readonly #arrived = new Backlog(() => this.close());
  #stream: Stream | undefined;
  #over = false;
  /** The number of the next message to handle, and later messages that have already arrived. */
  #expected = 0;
  readonly #early = new Map<number, string | undefined>();
  #waiting = 0;
  #work = Promise.resolve();

  constructor(
    /** The client's IP address. */
    readonly address: string,
    readonly closed: () => void,
  ) {}

  get longestMessage(): number {
    return this.isTrusted ? MAX_MESSAGE_LENGTH : MAX_STRANGER_MESSAGE_LENGTH;
  }

  async open(stream: Promise<Stream>): Promise<void> {
    try {
      this.#stream = await stream;
      // The client may have disconnected meanwhile.
      if (this.#over) this.#stream.close();
    } catch (error) {
      this.#finish(asRefusal(error));
    }
  }

  send(message: string): void {
    if (!this.#over) this.outbox.send(message);
  }

  end(refusal: Refusal): void {
    this.#inTurn(() => this.#finish(refusal));
  }

  trust(): void {
    this.isTrusted = true;
    this.outbox.isOfStaff = true;
  }

  /** Accepts the client's message with this number, and resolves when there is room for the next one. */
  async take(number: number, text: string | undefined): Promise<void> {
    // Ignore repeated messages: after a network error, the browser repeats a request that may have arrived.
    if (this.#over || !(number >= this.#expected) || this.#early.has(number)) return;
    this.#early.set(number, text);
    this.#arrived.add(text?.length ?? 0);
    if (this.#early.size > MAX_EARLY) return this.close();
    for (; this.#early.has(this.#expected); this.#expected++) {
      const message = this.#early.get(this.#expected);
      this.#early.delete(this.#expected);
      this.#inTurn(() => this.#stream?.receive(read(message, !this.isTrusted)), message?.length);
    }
    if (this.#waiting >= MAX_WAITING) await this.#work;
  }

  close(): void {
    this.outbox.close();
    this.closed();
    this.#stop();
  }

  #inTurn(task: () => Promise<void> | void, itsSize = 0): void {
    this.#waiting++;
    this.#work = this.#work
      .then(() => this.outbox.room())
      .then(() => (this.#over ? undefined : task()))
      .catch((error) => this.#finish(asRefusal(error)))
      .finally(() => {
        this.#waiting--;
        this.#arrived.remove(itsSize);
      });
  }

  #finish(refusal: Refusal): void {
    this.send(JSON.stringify({ error: refusal.toStream() }));
    this.#stop();
  }

  #stop(): void {
    if (this.#over) return;
    this.#over = true;
    this.#early.clear();
    this.#arrived.close();
    this.#stream?.close();
  }
}

function read(text: string | undefined, isStranger: boolean): unknown {
  try {
    return text === undefined ? undefined : parseJson(text, isStranger);
  } catch {
    return undefined;
  }
}
