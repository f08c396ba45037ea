/** The Android shell sets this as `androidShell` on the global object before our code runs. Browsers lack it. */
interface AndroidShell {
  /** Opens an address in the device's own browser. */
  openInBrowser(address: string): void;
  push?: PushBridge;
  sockets?: SocketBridge;
}

/** Raw connections to devices in the local network. */
export interface SocketBridge {
  connect(address: string, port: number): Promise<unknown>;
  /** Sends bytes to the device. `data` contains them in base64. */
  send(connection: unknown, data: string, encoding: 'BASE64'): Promise<unknown>;
  disconnect(connection: unknown): Promise<unknown>;
}

type PushPermission = 'granted' | 'denied' | 'prompt';

interface PushBridge {
  permission(): Promise<PushPermission>;
  /** Shows the system's permission prompt, if Android still allows one. */
  askPermission(): Promise<PushPermission>;
  /** Registers the device for push messages. The result goes to the handlers given to `listen`. */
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

/** Opens a web address in the device's browser. Other addresses are ignored, since they could start any app. */
export function openInDeviceBrowser(address: string) {
  if (/^https?:$/.test(new URL(address, location.href).protocol)) shell()?.openInBrowser(address);
}
