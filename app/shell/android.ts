/**
 * What the Android shell puts on the page's global object as `androidShell`, before the page's own code runs.
 * A browser has nothing there.
 */
interface AndroidShell {
  /** Opens an address in the device's own browser. */
  openInBrowser(address: string): void;
  push?: PushBridge;
  sockets?: SocketBridge;
}

/** Raw connections to devices of the local network. Each step ends, or fails. */
export interface SocketBridge {
  connect(address: string, port: number): Promise<unknown>;
  /** Writes the bytes that the base64 text stands for. */
  send(connection: unknown, data: string, encoding: 'BASE64'): Promise<unknown>;
  disconnect(connection: unknown): Promise<unknown>;
}

type PushPermission = 'granted' | 'denied' | 'prompt';

interface PushBridge {
  permission(): Promise<PushPermission>;
  /** Shows the system's question, where the device still has one to ask. */
  askPermission(): Promise<PushPermission>;
  /** Registers the device with the push service; the answer comes to the handlers. */
  register(): Promise<void>;
  listen(handlers: PushHandlers): void;
}

interface PushHandlers {
  registered(token: string): void;
  failed(error: unknown): void;
  received(notification: unknown): void;
  tapped(notification: unknown): void;
}

const shell = () => (globalThis as { androidShell?: AndroidShell }).androidShell;

export const isInAndroidShell = () => Boolean(shell());

export const pushBridge = () => shell()?.push;

export const socketBridge = () => shell()?.sockets;

/** Opens an address outside the application. Only web addresses are: the shell would start anything else. */
export function openInDeviceBrowser(address: string) {
  if (/^https?:$/.test(new URL(address, location.href).protocol)) shell()?.openInBrowser(address);
}
