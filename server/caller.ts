/** The signed-in account that sends a request. A visitor who is not signed in is `null`. */
export interface Caller {
  uid: string;
  email: string;
  /** Everything that the token says, custom claims such as `role` included. */
  claims: Readonly<Record<string, unknown>>;
  /** When the token ends, in epoch milliseconds. */
  expires: number;
}
