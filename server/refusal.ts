import { complain } from './cannot-start';
import { isFaultOfMachine } from './machine-faults';

/** The ways in which a request can be refused, by their name on the wire, with their stream code and HTTP status. */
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

/** A request that is answered with "no", in words that the client package understands. */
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

  /** As it stands in an HTTP answer. */
  toHttp() {
    return { error: { code: this.httpStatus, status: this.kind, message: this.message } };
  }

  /** As it stands in a message of a stream. */
  toStream() {
    return { code: KINDS[this.kind][0], status: this.kind, message: this.message };
  }
}

/** A part of a request, for the message that refuses it. */
export const shown = (input: unknown): string =>
  typeof input === 'string' ? input.slice(0, 200) : `something of type ${typeof input}`;

/**
 * Whatever went wrong, as a refusal. A client repeats a write for ever when it hears of an internal error, so
 * what the server could not digest becomes an invalid argument, which is final.
 */
export function asRefusal(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  complain(error);
  if (isFaultOfMachine(error)) return new Refusal('UNAVAILABLE', 'The server cannot do this at the moment.');
  return new Refusal('INVALID_ARGUMENT', 'The server could not process this request.');
}
