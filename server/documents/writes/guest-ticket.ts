import type { StoredDocument } from '../model';

/**
 * What the guests' page prints: plain text, and the ESC/POS codes that format it, sound the buzzer and cut the paper.
 * Other codes could open the cash drawer, or switch the printer off.
 */
const TICKET_PATTERN =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the codes begin with them.
  /^(?:[\n -~]|\x1b(?:@|B\x03\x02|a[\x00-\x02]|E[\x00\x01])|\x1d(?:![\x00\x01\x11]|VA\x03))*$/;

/** Whether a ticket is safe to print: the program at the till sends it to the printer unchanged, whoever wrote it. */
export function isHarmless({ fields: { payload_base64: payload } }: StoredDocument): boolean {
  if (!payload) return true;
  if (!('stringValue' in payload)) return false;
  const codes = Buffer.from(payload.stringValue, 'base64');
  // Accept only strict base64. Programs at the till could decode anything else differently, and print forbidden codes.
  return codes.toString('base64') === payload.stringValue && TICKET_PATTERN.test(codes.toString('latin1'));
}
