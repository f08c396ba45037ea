/**
 * The sender of a request: a signed-in account, or another system of the company. A visitor who is not signed in is
 * `null`.
 */
export interface Caller {
  uid: string;
  email: string;
  /** All claims of the token, including custom ones such as `role`. */
  claims: Readonly<Record<string, unknown>>;
  /**
   * Whether the account has a role now. Anybody can sign up, but without a role an account has hardly more rights than
   * a visitor.
   */
  readonly hasRole: boolean;
}

/**
 * Returns the sender of a token, or null without a token. Throws UNAUTHENTICATED if the token is forged, expired or of
 * an ended session.
 */
export type Identify = (token: string | undefined) => Promise<Caller | null>;
