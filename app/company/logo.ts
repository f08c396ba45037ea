import { drawPicture } from '../shell/pictures';

/** In characters. A document can hold 1 MB, and every page reads this one at its start. */
const MAX_LOGO_LENGTH = 900_000;

/** Thrown if a logo is too large even after scaling it down. */
export class TooLarge extends Error {}

/** Returns the logo as a data URL. */
export async function encodeLogo(file: File): Promise<string> {
  // Only a PNG can be transparent; a photo is far smaller as JPEG.
  const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
  const logo = (await drawPicture(file, 400, type)).toDataURL(type, 0.8);
  if (logo.length > MAX_LOGO_LENGTH) throw new TooLarge();
  return logo;
}
