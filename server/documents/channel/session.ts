import { Backlog } from '../../backlog';
import { parseJson } from '../../parse-json';
import { asRefusal, type Refusal } from '../../refusal';
import { Outbox } from './outbox';

/** The server's end of one stream, as the service behind it sees it. */
export interface Channel {
  /** Sends one message, given as JSON text. */
  send(message: string): void;
  /** Ends the stream and tells the client why, once every message that has arrived is answered. */
  end(refusal: Refusal): void;
  /** Somebody of the staff: their messages may be as long as the largest commit, and their streams many. */
  trust(): void;
}

/** What a service does with a stream. */
export interface Stream {
  /**
   * Takes the client's messages strictly one after the other. What it throws ends the stream, and no later message
   * is handed over. A message that could not be read, or was too long, is `undefined`.
   */
  receive(message: unknown): Promise<void> | void;
  /** Nobody listens any more. */
  close(): void;
}

/** Messages are percent-encoded: the largest commit of 10 MB can grow to three times that. */
const LONGEST_MESSAGE = 32_000_000;
const LONGEST_MESSAGE_OF_STRANGERS = 1_000_000;
/** So many messages of one client wait for their turn; the next ones stay in the network. */
const MOST_WAITING = 10;
/** A browser has up to ten posts under way at once, which may overtake each other. */
const MOST_EARLY = 1_000;

/** One client's stream, over all the requests that make it up. */
export class Session implements Channel {
  readonly outbox = new Outbox(() => this.close());
  isTrusted = false;
  /** What the client has sent and nobody has dealt with yet. */
  readonly #arrived = new Backlog(() => this.close());
  #stream: Stream | undefined;
  #over = false;
  /** The number of the client's next message, and those that came before their turn. */
  #expected = 0;
  readonly #early = new Map<number, string | undefined>();
  #waiting = 0;
  #work = Promise.resolve();

  constructor(
    /** Where the client is. */
    readonly address: string,
    readonly closed: () => void,
  ) {}

  get longestMessage(): number {
    return this.isTrusted ? LONGEST_MESSAGE : LONGEST_MESSAGE_OF_STRANGERS;
  }

  async open(stream: Promise<Stream>): Promise<void> {
    try {
      this.#stream = await stream;
      // The client may have gone meanwhile.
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

  /** Takes the client's message with this number, and settles when the next one may come. */
  async take(number: number, text: string | undefined): Promise<void> {
    // After a network fault the browser repeats a post whose messages may have arrived.
    if (this.#over || !(number >= this.#expected) || this.#early.has(number)) return;
    this.#early.set(number, text);
    this.#arrived.add(text?.length ?? 0);
    if (this.#early.size > MOST_EARLY) return this.close();
    for (; this.#early.has(this.#expected); this.#expected++) {
      const message = this.#early.get(this.#expected);
      this.#early.delete(this.#expected);
      this.#inTurn(() => this.#stream?.receive(read(message, !this.isTrusted)), message?.length);
    }
    if (this.#waiting >= MOST_WAITING) await this.#work;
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
