import { drawPicture } from '../shell/pictures';

/** A record of the database holds one megabyte, and every page reads this one at its start. */
const LONGEST = 900_000;

/** Why a picture cannot be the logo, however small it is made. */
export class TooLarge extends Error {}

/** The logo as it is stored and printed. */
export async function encodeLogo(file: File): Promise<string> {
  // Only a PNG can be transparent; a photo is far smaller as JPEG.
  const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
  const logo = (await drawPicture(file, 400, type)).toDataURL(type, 0.8);
  if (logo.length > LONGEST) throw new TooLarge();
  return logo;
}
