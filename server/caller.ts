/** The signed-in account that sends a request. A visitor who is not signed in is `null`. */
export interface Caller {
  uid: string;
  email: string;
  /** Everything that the token says, custom claims such as `role` included. */
  claims: Readonly<Record<string, unknown>>;
  /**
   * Whether the account has a role now. Anybody can make one, and without a role it has the rights of a visitor who is
   * not signed in.
   */
  readonly hasRole: boolean;
}

/**
 * Tells who sent a token: null without a token, a refusal (UNAUTHENTICATED) for one that is forged, expired or
 * of a session that has been ended.
 */
export type Identify = (token: string | undefined) => Promise<Caller | null>;
