import { connect, createServer, type Socket } from 'node:net';
import { test as base } from './fixture';

/** What lies between the pages and their server, and does what weak networks do. */
export interface Network {
  address: string;
  /** What is sent arrives, and no answer comes back: from now on, or from the first request on that says this. */
  loseAnswers(to?: string): void;
  /** Connections stand open, and nothing comes through. */
  fallSilent(): void;
  /** What stands open is dead, and nobody is told; new connections come through. So a device finds it that wakes up. */
  abandonOpen(): void;
  /** No connection comes about, and those that stood are gone. */
  cut(): void;
  /** All comes through again, on new connections. */
  mend(): void;
}

export async function networkTo(server: string): Promise<Network & { close(): void }> {
  const { hostname, port } = new URL(server);
  let state: 'well' | 'one way' | 'silent' | 'cut' = 'well';
  let fatal: string | undefined;
  const open = new Set<Socket>();
  const abandoned = new WeakSet<Socket>();
  const endAll = () => {
    for (const socket of open) socket.destroy();
  };
  const relay = createServer((page) => {
    if (state === 'cut') return page.destroy();
    const behind = connect(Number(port), hostname);
    const join = (from: Socket, to: Socket, passes: (sent: Buffer) => boolean) => {
      open.add(from);
      from.on('data', (sent) => passes(sent) && !abandoned.has(from) && to.write(sent));
      from.on('error', () => {});
      from.on('close', () => {
        open.delete(from);
        to.destroy();
      });
    };
    join(page, behind, (sent) => {
      if (fatal !== undefined && sent.includes(fatal)) state = 'one way';
      return state === 'well' || state === 'one way';
    });
    join(behind, page, () => state === 'well');
  });
  await new Promise<void>((ready) => relay.listen(0, 'localhost', ready));
  return {
    address: `http://localhost:${(relay.address() as { port: number }).port}`,
    loseAnswers(to = '') {
      fatal = to;
    },
    fallSilent() {
      state = 'silent';
    },
    abandonOpen() {
      for (const socket of open) abandoned.add(socket);
    },
    cut() {
      state = 'cut';
      endAll();
    },
    mend() {
      state = 'well';
      fatal = undefined;
      endAll();
    },
    close() {
      endAll();
      relay.close();
    },
  };
}

/** Journeys whose pages reach their server through a network that the test can disturb. */
export const test = base.extend<{ network: Network }>({
  network: async ({ server }, use) => {
    const network = await networkTo(server.address);
    await use(network);
    network.close();
  },
  address: ({ network }, use) => use(network.address),
});
