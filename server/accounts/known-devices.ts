import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { HttpRequest, HttpResponse } from '../http';

/** The longest time for which browsers keep a cookie. */
const MAX_AGE_SECONDS = 400 * 86_400;

/**
 * Maximum number of accounts that a device remembers, with one cookie for each. Browsers send all these cookies with
 * each call about accounts, and Node.js rejects requests with hundreds of them.
 */
const MAX_ACCOUNTS = 50;

export type KnownDevices = ReturnType<typeof knownDevices>;

/**
 * Recognises devices that have signed in to an account before, by one cookie per account. The cookie grants no access:
 * it only serves to count the device's password attempts separately.
 */
export function knownDevices(secret: Uint8Array) {
  const sign = (text: string) => createHmac('sha256', secret).update(`device ${text}`).digest('base64url');
  const cookieName = (email: string) => `device-${sign(email).slice(0, 16)}`;

  return {
    /** Returns the device's ID for this account, if it has one. */
    recognize(request: HttpRequest, email: string): string | undefined {
      const cookies = `; ${request.headers.cookie ?? ''}; `;
      const [, device, given = ''] =
        new RegExp(`; ${cookieName(email)}=([\\w-]+)\\.([\\w-]+);`).exec(cookies) ?? [];
      const expected = Buffer.from(sign(`${email} ${device}`));
      const isGenuine = given.length === expected.length && timingSafeEqual(Buffer.from(given), expected);
      return isGenuine ? device : undefined;
    },

    /** Gives the device a cookie for this account. If it has too many, deletes the oldest. */
    remember(
      request: HttpRequest,
      response: HttpResponse,
      email: string,
      device = randomBytes(12).toString('base64url'),
    ): void {
      const own = cookieName(email);
      const cookie = (name: string, value: string, seconds: number) =>
        `${name}=${value}; Max-Age=${seconds}; Path=/identitytoolkit.googleapis.com/; HttpOnly; SameSite=Strict`;
      // The browser sends its oldest cookies first: if there are too many, these are deleted.
      const others = (request.headers.cookie?.match(/device-[\w-]+(?==)/g) ?? []).filter(
        (name) => name !== own,
      );
      response.setHeader('Set-Cookie', [
        cookie(own, `${device}.${sign(`${email} ${device}`)}`, MAX_AGE_SECONDS),
        ...others.slice(0, 1 - MAX_ACCOUNTS).map((name) => cookie(name, '', 0)),
      ]);
    },
  };
}
