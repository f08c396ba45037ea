import { once } from 'node:events';
import { connect } from 'node:http2';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { listen } from './listen';

test('whoever is still taking in something large over https gets other answers meanwhile', async () => {
  const pair = join(import.meta.dirname, '../tests/cloud/localhost.pem');
  const server = await listen({ host: '127.0.0.1', port: 0, tls: { cert: pair, key: pair } }, [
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
