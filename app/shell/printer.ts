import { pause } from '../ground/timeouts';
import { type SocketBridge, socketBridge } from './android';

/*
 * Receipt and label printers take raw bytes from the local network. Only the Android shell can reach them there.
 */

/** Where printers listen. */
const PORT = 9100;

/** A printer that is switched off must not hold up the next one for longer. */
const TO_CONNECT = 4000;
/** One that is printing takes the rest when it has room again: fifty labels of three kinds last more than a minute. */
const TO_SEND = 180_000;

/** The shell needs a moment to let go of a connection before it opens the next. */
const BETWEEN_JOBS = 300;

export const canReachPrinters = () => socketBridge() !== undefined;

/** The last job of each printer, by its address. */
const earlier = new Map<string, Promise<unknown>>();

/**
 * Sends bytes, as a base64 text, to the printer at an address: one job after the other, whoever prints, while no printer
 * waits for another. It ends when the printer has them, and fails when it cannot be reached.
 */
export function sendToPrinter(typed: string, data: string): Promise<void> {
  const address = typed.trim();
  const job = (earlier.get(address) ?? Promise.resolve()).then(() => deliver(address, data));
  earlier.set(
    address,
    job.catch(() => {}).then(() => pause(BETWEEN_JOBS)),
  );
  return job;
}

async function deliver(address: string, data: string) {
  const bridge = socketBridge();
  if (!bridge) throw new Error('Only the Android shell reaches printers.');
  const connection = await connect(bridge, address);
  try {
    await within(TO_SEND, bridge.send(connection, data, 'BASE64'));
  } catch (error) {
    close(bridge, connection);
    throw error;
  }
  // By now the printer has it all. One that hangs up first has printed too, and nobody should print it again.
  await within(TO_SEND, bridge.disconnect(connection)).catch(console.warn);
}

async function connect(bridge: SocketBridge, address: string) {
  const connecting = bridge.connect(address, PORT);
  try {
    return await within(TO_CONNECT, connecting);
  } catch (error) {
    // One that comes after all is not left open: most printers serve a single connection.
    connecting.then((late) => close(bridge, late)).catch(() => {});
    throw error;
  }
}

const close = (bridge: SocketBridge, connection: unknown) =>
  void bridge.disconnect(connection).catch(console.warn);

const within = <T>(longest: number, step: Promise<T>) =>
  Promise.race([
    step,
    pause(longest).then(() => {
      throw new Error(`The printer has not answered for ${longest / 1000} s.`);
    }),
  ]);

/** Bytes as the printers' connection and the queue of the prints take them. */
export function asBase64(bytes: Uint8Array) {
  let characters = '';
  for (const byte of bytes) characters += String.fromCharCode(byte);
  return btoa(characters);
}
