import { type ChildProcess, spawn } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The built server, with a data folder of its own. */
export interface Server {
  address: string;
  /** The server's data folder. */
  folder: string;
  start(settings?: Record<string, string>): Promise<void>;
  /** Ends the server without warning, as a crash would. */
  kill(): Promise<void>;
  /** Ends the server as Ctrl+C does. */
  stop(): Promise<void>;
  /** Keeps connections open, but answers none, like a dead access point. */
  freeze(): void;
  thaw(): void;
  /** All that the server has written to stderr. */
  complaints: string;
  /** The memory that the server takes, in MB, as Linux counts it. */
  memory(): number;
  /** How long the server has kept a processor busy, in seconds, as Linux counts it. */
  work(): number;
  /** Ends the server and deletes its data. */
  remove(): Promise<void>;
}

/** A server that is not started yet, without data or with a copy of `data`. */
export function newServer(program: string, basics: Record<string, string>, data?: string): Server {
  const folder = mkdtempSync(join(tmpdir(), 'journey-'));
  if (data) cpSync(data, folder, { recursive: true });
  let running: ChildProcess | undefined;
  let settings: Record<string, string> = {};
  const end = async (signal: NodeJS.Signals) => {
    if (!running || running.exitCode !== null || running.signalCode !== null) return;
    const ended = new Promise((done) => running!.once('exit', done));
    running.kill(signal);
    await ended;
  };
  const server: Server = {
    address: '',
    folder,
    complaints: '',
    async start(given = settings) {
      settings = given;
      // Keep the port after a restart, or open pages would not find the server.
      const PORT = new URL(server.address || 'http://localhost:0').port || '0';
      const started = spawn(process.execPath, [program], {
        // The test runner sets FORCE_COLOR. If NO_COLOR is set as well, Node.js logs a warning.
        env: { ...process.env, FORCE_COLOR: undefined, DATA_DIR: folder, PORT, ...basics, ...settings },
        stdio: ['ignore', 'pipe', 'pipe'],
      });
      running = started;
      started.stderr.on('data', (text) => {
        server.complaints += text;
        process.stderr.write(text);
      });
      server.address = await new Promise((ready, failed) => {
        started.once('exit', () => failed(new Error('The server ended at its start.')));
        started.stdout.on('data', (text) => {
          const address = /^Ready: (\S+)/m.exec(String(text))?.[1];
          if (address) ready(address);
        });
      });
    },
    kill: () => end('SIGKILL'),
    stop: () => end('SIGTERM'),
    freeze: () => void running?.kill('SIGSTOP'),
    thaw: () => void running?.kill('SIGCONT'),
    memory() {
      const status = readFileSync(`/proc/${running?.pid}/status`, 'utf8');
      return Math.round(Number(/^VmRSS:\s+(\d+) kB/m.exec(status)?.[1]) / 1000);
    },
    work() {
      const [user, system] = readFileSync(`/proc/${running?.pid}/stat`, 'utf8')
        .split(') ')[1]!
        .split(' ')
        .slice(11);
      return (Number(user) + Number(system)) / 100;
    },
    async remove() {
      await server.kill();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  return server;
}
