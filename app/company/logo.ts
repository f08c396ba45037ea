import { drawPicture } from '../shell/pictures';

/** Maximum length of the logo as a data URL, in characters. The document that contains it can hold 1 MB. */
const MAX_LOGO_LENGTH = 900_000;

/** Thrown if a logo is too large even after scaling it down. */
export class TooLarge extends Error {}

/** Returns the logo as a data URL. */
export async function encodeLogo(file: File): Promise<string> {
  // Keep a PNG, which may be transparent. Anything else becomes a JPEG, which is far smaller.
  const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
  const logo = (await drawPicture(file, 400, type)).toDataURL(type, 0.8);
  if (logo.length > MAX_LOGO_LENGTH) throw new TooLarge();
  return logo;
}
