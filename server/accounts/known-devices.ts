import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { HttpRequest, HttpResponse } from '../http';

/** As long as a browser keeps anything. */
const KEPT_SECONDS = 400 * 86_400;

/** A browser sends all its cookies with each call, and one with some hundred of them is not listened to. */
const MOST_ACCOUNTS = 50;

export type KnownDevices = ReturnType<typeof knownDevices>;

/**
 * Knows the devices that have signed in to an account before, by a cookie for each account. It opens nothing: it only
 * keeps whoever guesses passwords at the same address from using up what this device may try.
 */
export function knownDevices(secret: Uint8Array) {
  const seal = (text: string) => createHmac('sha256', secret).update(`device ${text}`).digest('base64url');
  const cookieOf = (email: string) => `device-${seal(email).slice(0, 16)}`;

  return {
    /** The name that this device was given when it signed in to the account. */
    recognize(request: HttpRequest, email: string): string | undefined {
      const cookies = `; ${request.headers.cookie ?? ''}; `;
      const [, device, given = ''] =
        new RegExp(`; ${cookieOf(email)}=([\\w-]+)\\.([\\w-]+);`).exec(cookies) ?? [];
      const expected = Buffer.from(seal(`${email} ${device}`));
      const isGenuine = given.length === expected.length && timingSafeEqual(Buffer.from(given), expected);
      return isGenuine ? device : undefined;
    },

    /** The device forgets the accounts that it has known for longest, once there are many. */
    remember(
      request: HttpRequest,
      response: HttpResponse,
      email: string,
      device = randomBytes(12).toString('base64url'),
    ): void {
      const own = cookieOf(email);
      const cookie = (name: string, value: string, seconds: number) =>
        `${name}=${value}; Max-Age=${seconds}; Path=/identitytoolkit.googleapis.com/; HttpOnly; SameSite=Strict`;
      // The oldest come first.
      const others = (request.headers.cookie?.match(/device-[\w-]+(?==)/g) ?? []).filter(
        (name) => name !== own,
      );
      response.setHeader('Set-Cookie', [
        cookie(own, `${device}.${seal(`${email} ${device}`)}`, KEPT_SECONDS),
        ...others.slice(0, 1 - MOST_ACCOUNTS).map((name) => cookie(name, '', 0)),
      ]);
    },
  };
}
