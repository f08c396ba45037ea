import { complain } from './cannot-start';
import { isMachineFault } from './machine-faults';

/** Kinds of errors by their names in the protocol, with their stream code and HTTP status. */
const KINDS = {
  INVALID_ARGUMENT: [3, 400],
  NOT_FOUND: [5, 404],
  ALREADY_EXISTS: [6, 409],
  PERMISSION_DENIED: [7, 403],
  RESOURCE_EXHAUSTED: [8, 429],
  FAILED_PRECONDITION: [9, 400],
  UNIMPLEMENTED: [12, 501],
  UNAVAILABLE: [14, 503],
  UNAUTHENTICATED: [16, 401],
} as const satisfies Record<string, readonly [code: number, http: number]>;

export type RefusalKind = keyof typeof KINDS;

/** Rejects a request with an error that the client package understands. */
export class Refusal extends Error {
  constructor(
    readonly kind: RefusalKind,
    message: string,
  ) {
    super(message);
  }

  get httpStatus(): number {
    return KINDS[this.kind][1];
  }

  /** The body of an HTTP answer. */
  toHttp() {
    return { error: { code: this.httpStatus, status: this.kind, message: this.message } };
  }

  /** Returns the error in the form in which a stream sends it to the client. */
  toStream() {
    return { code: KINDS[this.kind][0], status: this.kind, message: this.message };
  }
}

/** An excerpt of invalid text, or the type of other invalid input, for the error message. */
export const shown = (input: unknown): string =>
  typeof input === 'string' ? input.slice(0, 200) : `something of type ${typeof input}`;

/**
 * Turns any error into a refusal. After a fault of the machine, such as a full disk, the client retries. After any
 * other unexpected error, it must give up: otherwise, it would retry for ever.
 */
export function asRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  complain(error);
  if (isMachineFault(error)) return new Refusal('UNAVAILABLE', 'The server cannot do this at the moment.');
  return new Refusal('INVALID_ARGUMENT', 'The server could not process this request.');
}
