import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { HttpRequest, HttpResponse } from '../http';

/** As long as a browser keeps anything. */
const KEPT_SECONDS = 400 * 86_400;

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

    remember(response: HttpResponse, email: string, device = randomBytes(12).toString('base64url')): void {
      const value = `${device}.${seal(`${email} ${device}`)}`;
      const rules = `Max-Age=${KEPT_SECONDS}; Path=/identitytoolkit.googleapis.com/; HttpOnly; SameSite=Strict`;
      response.setHeader('Set-Cookie', `${cookieOf(email)}=${value}; ${rules}`);
    },
  };
}
