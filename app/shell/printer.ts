import { pause } from '../ground/timeouts';
import { type SocketBridge, socketBridge } from './android';

/*
 * Receipt and label printers take raw bytes from the local network. A browser cannot reach them there, but the Android
 * app can.
 */

const PORT = 9100;

/** Timeout for connecting to a printer, in ms. Short, since the printer's next job has to wait for it. */
const CONNECT_TIMEOUT = 4000;
/**
 * Timeout for sending a job, in ms. A busy printer takes more data only as it prints: fifty labels of three kinds need
 * more than a minute.
 */
const SEND_TIMEOUT = 180_000;

/** Pause between two jobs of a printer, in ms. It gives the Android app time to close the connection. */
const JOB_INTERVAL = 300;

export const canReachPrinters = () => socketBridge() !== undefined;

/** The last job of each printer, by its address. */
const lastJobs = new Map<string, Promise<unknown>>();

/**
 * Sends bytes, as a base64 text, to the printer at an address. Each printer gets one job at a time, but does not wait
 * for other printers. Resolves once the printer has all data, and rejects if sending fails.
 */
export function sendToPrinter(typed: string, data: string): Promise<void> {
  const address = typed.trim();
  const job = (lastJobs.get(address) ?? Promise.resolve()).then(() => deliver(address, data));
  lastJobs.set(
    address,
    job.catch(() => {}).then(() => pause(JOB_INTERVAL)),
  );
  return job;
}

async function deliver(address: string, data: string) {
  const bridge = socketBridge();
  if (!bridge) throw new Error('Only the Android shell reaches printers.');
  const connection = await connect(bridge, address);
  try {
    await withTimeout(SEND_TIMEOUT, bridge.send(connection, data, 'BASE64'));
  } catch (error) {
    close(bridge, connection);
    throw error;
  }
  // The printer has all data. If it closes the connection first, ignore the error: a message would only make the user
  // print again.
  await withTimeout(SEND_TIMEOUT, bridge.disconnect(connection)).catch(console.warn);
}

async function connect(bridge: SocketBridge, address: string) {
  const connecting = bridge.connect(address, PORT);
  try {
    return await withTimeout(CONNECT_TIMEOUT, connecting);
  } catch (error) {
    // Close a connection that opens too late: most printers accept only one.
    connecting.then((late) => close(bridge, late)).catch(() => {});
    throw error;
  }
}

const close = (bridge: SocketBridge, connection: unknown) =>
  void bridge.disconnect(connection).catch(console.warn);

const withTimeout = <T>(longest: number, step: Promise<T>) =>
  Promise.race([
    step,
    pause(longest).then(() => {
      throw new Error(`The printer has not answered for ${longest / 1000} s.`);
    }),
  ]);

/** Encodes bytes in base64, for the label printer. */
export function asBase64(bytes: Uint8Array) {
  let characters = '';
  for (const byte of bytes) characters += String.fromCharCode(byte);
  return btoa(characters);
}
