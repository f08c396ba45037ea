import { once } from 'node:events';
import { mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { connect } from 'node:http2';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { TLSSocket } from 'node:tls';
import { expect, test, vi } from 'vitest';
import { listen, type Routes } from './listen';

const PAIR = join(import.meta.dirname, '../tests/cloud/localhost.pem');

test('while a large download is running, the client can receive other answers over HTTPS', async () => {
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

/**
 * A renewed certificate and its key, which has another type than the old key. The certificate contains five addresses,
 * but other devices can use only two of them.
 */
const RENEWED = `-----BEGIN PRIVATE KEY-----
MC4CAQAwBQYDK2VwBCIEICa7TZqW+IqqFkD2KL80EG2Ye0wqr2k722AcLn+0oUHj
-----END PRIVATE KEY-----
-----BEGIN CERTIFICATE-----
MIIBjDCCAT6gAwIBAgIUbVcQIyhBEth/S/nf8CRdZAZVsM0wBQYDK2VwMBIxEDAO
BgNVBAMMB3JlbmV3ZWQwIBcNMjYxMjMxMTM1NzIxWhgPMjEyNjEyMDcxMzU3MjFa
MBIxEDAOBgNVBAMMB3JlbmV3ZWQwKjAFBgMrZXADIQAB/83k2q/e8Gc1HCKt1GD8
JDvU43me+PLneaShmBKkDaOBozCBoDAdBgNVHQ4EFgQU5Gb5W9+0NiKGtANmJPzC
70rBA8YwHwYDVR0jBBgwFoAU5Gb5W9+0NiKGtANmJPzC70rBA8YwDwYDVR0TAQH/
BAUwAwEB/zBNBgNVHREERjBEghB6ZWx1LmV4YW1wbGUuY29tgglsb2NhbGhvc3SC
DSouZXhhbXBsZS5jb22HBMAAAgeHEAAAAAAAAAAAAAAAAAAAAAEwBQYDK2VwA0EA
lYiQkLkALMc3dE1TPxXLKTm28mXzGy8/gSvJr3HiqVg7zPk83U6eJz83J3i+QaoP
Q7rhv24F7Z6w9dvvadBzAw==
-----END CERTIFICATE-----
`;

test('a renewed certificate is used without a restart, once its key is there too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'));
  const renewed = join(folder, 'renewed.pem');
  writeFileSync(renewed, RENEWED);
  const tls = { cert: join(folder, 'cert.pem'), key: join(folder, 'key.pem') };
  // Replaces a file by a symbolic link to another one, as programs that renew certificates often do.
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

test('a server open to the network lists the addresses by which other devices can reach it', async () => {
  const answer = [['/', (_request, response) => void response.end()]] as const satisfies Routes;
  const open = await listen({ host: '0.0.0.0', port: 0 }, answer);
  for (const address of open.otherAddresses) expect((await fetch(address)).status).toBe(200);
  await open.stop();

  const certificate = join(mkdtempSync(join(tmpdir(), 'certificate-')), 'zelu.pem');
  writeFileSync(certificate, RENEWED);
  const secure = await listen(
    { host: '0.0.0.0', port: 0, tls: { cert: certificate, key: certificate } },
    answer,
  );
  const { port } = new URL(secure.address);
  expect(secure.otherAddresses).toEqual([`https://zelu.example.com:${port}`, `https://192.0.2.7:${port}`]);
  await secure.stop();
  rmSync(dirname(certificate), { recursive: true });
});
