import { once } from 'node:events';
import { mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { connect } from 'node:http2';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TLSSocket } from 'node:tls';
import { expect, test, vi } from 'vitest';
import { listen } from './listen';

const PAIR = join(import.meta.dirname, '../tests/cloud/localhost.pem');

test('a client that is slow to read a large https answer gets other answers meanwhile', async () => {
  const server = await listen({ host: '127.0.0.1', port: 0, tls: { cert: PAIR, key: PAIR } }, [
    ['/photos', (_request, response) => void response.end(Buffer.alloc(30_000_000))],
    ['/', (_request, response) => void response.end()],
  ]);
  const device = connect(server.address, { rejectUnauthorized: false });
  const photos = device.request({ ':path': '/photos' });
  await once(photos, 'response');
  const [answer] = await once(device.request({ ':path': '/saved' }), 'response');
  expect(answer[':status']).toBe(200);
  device.destroy();
  await server.stop();
});

/** A certificate for the name `renewed` with its key, which is of another type than the old one. */
const RENEWED = `-----BEGIN PRIVATE KEY-----
MC4CAQAwBQYDK2VwBCIEIPfW9EVCx9FScBjm9F6x7doqwGq8SnJ7CvfJjNGgWTzp
-----END PRIVATE KEY-----
-----BEGIN CERTIFICATE-----
MIIBOjCB7aADAgECAhQgEIHkTrSLt54vorItp2LYwYtxdzAFBgMrZXAwEjEQMA4G
A1UEAwwHcmVuZXdlZDAgFw0yNjEyMzEwMjE4NDBaGA8yMTI2MTIwNzAyMTg0MFow
EjEQMA4GA1UEAwwHcmVuZXdlZDAqMAUGAytlcAMhAKHolwbQ+etCrljk9CIViojz
4dND1lbaE4b2uFEiH6Ido1MwUTAdBgNVHQ4EFgQUhzsTWvmvxxt/2k/LnZSgP+9Q
n+cwHwYDVR0jBBgwFoAUhzsTWvmvxxt/2k/LnZSgP+9Qn+cwDwYDVR0TAQH/BAUw
AwEB/zAFBgMrZXADQQDGbMC/XEvjS9yes68NJzeFFMGe//hIayHGCd2i9zpUpPck
sFgebnNV4y4oM5QbkC5T/sEpXSJX+1dbptSNlWMN
-----END CERTIFICATE-----
`;

test('a renewed certificate is used without a restart, once its key is there too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'));
  const renewed = join(folder, 'renewed.pem');
  writeFileSync(renewed, RENEWED);
  const tls = { cert: join(folder, 'cert.pem'), key: join(folder, 'key.pem') };
  // Renewal programs keep a symbolic link to the latest file.
  const lead = (name: string, file: string) => {
    symlinkSync(file, `${name}.new`);
    renameSync(`${name}.new`, name);
  };
  for (const name of Object.values(tls)) lead(name, PAIR);
  const server = await listen({ host: '127.0.0.1', port: 0, tls }, []);
  const shownName = async () => {
    const device = connect(server.address, { rejectUnauthorized: false });
    await once(device, 'connect');
    const { subject } = (device.socket as TLSSocket).getPeerCertificate();
    device.destroy();
    return subject.CN;
  };
  expect(await shownName()).toBe('localhost');

  const complain = vi.spyOn(console, 'error').mockReturnValue();
  lead(tls.cert, renewed);
  await vi.waitFor(() => expect(complain).toHaveBeenCalled(), 60_000);
  expect(await shownName()).toBe('localhost');
  lead(tls.key, renewed);
  await vi.waitFor(async () => expect(await shownName()).toBe('renewed'), 60_000);

  complain.mockRestore();
  await server.stop();
  rmSync(folder, { recursive: true });
});
