import type { StoredDocument } from '../model';

/**
 * What the guests' page prints: plain letters, and the ESC/POS codes that place them, size them and cut the paper. Another code
 * would open the drawer with the money, or switch the printer off.
 */
const TICKET =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the codes begin with them.
  /^(?:[\n -~]|\x1b(?:@|B\x03\x02|a[\x00-\x02]|E[\x00\x01])|\x1d(?:![\x00\x01\x11]|VA\x03))*$/;

/** The program at the till sends a ticket to its printer as it is, whoever has written it. */
export function isHarmless({ fields: { payload_base64: payload } }: StoredDocument): boolean {
  if (!payload) return true;
  if (!('stringValue' in payload)) return false;
  const codes = Buffer.from(payload.stringValue, 'base64');
  // What is no base64 is skipped by some programs, and read as something else by others.
  return codes.toString('base64') === payload.stringValue && TICKET.test(codes.toString('latin1'));
}
