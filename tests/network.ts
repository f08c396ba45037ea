import { connect, createServer, type Socket } from 'node:net';
import { test as base } from './fixture';

/** A relay between the pages and their server, which behaves like a weak network. */
export interface Network {
  address: string;
  /**
   * The server receives requests, but its answers are lost. If `to` is given, this starts with the first request that
   * contains this text.
   */
  loseAnswers(to?: string): void;
  /** Connections stay open, but no data comes through. */
  fallSilent(): void;
  /** Open connections stop passing data without an error, as on a device that wakes up. New connections work. */
  abandonOpen(): void;
  /** Closes all connections. New ones are closed immediately. */
  cut(): void;
  /** Ends the fault, and closes all connections. New ones work again. */
  mend(): void;
}

export async function networkTo(server: string): Promise<Network & { close(): void }> {
  const { hostname, port } = new URL(server);
  let state: 'well' | 'one way' | 'silent' | 'cut' = 'well';
  let trigger: string | undefined;
  const open = new Set<Socket>();
  const abandoned = new WeakSet<Socket>();
  const endAll = () => {
    for (const socket of open) socket.destroy();
  };
  const relay = createServer((page) => {
    if (state === 'cut') return page.destroy();
    const upstream = connect(Number(port), hostname);
    const pipe = (from: Socket, to: Socket, passes: (sent: Buffer) => boolean) => {
      open.add(from);
      from.on('data', (sent) => passes(sent) && !abandoned.has(from) && to.write(sent));
      from.on('error', () => {});
      from.on('close', () => {
        open.delete(from);
        to.destroy();
      });
    };
    pipe(page, upstream, (sent) => {
      if (trigger !== undefined && sent.includes(trigger)) state = 'one way';
      return state === 'well' || state === 'one way';
    });
    pipe(upstream, page, () => state === 'well');
  });
  await new Promise<void>((ready) => relay.listen(0, 'localhost', ready));
  return {
    address: `http://localhost:${(relay.address() as { port: number }).port}`,
    loseAnswers(to = '') {
      trigger = to;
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
      trigger = undefined;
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
