import { drawPicture } from '../shell/pictures';

/** A record of the database holds one megabyte, and every page reads this one at its start. */
const LONGEST = 900_000;

/** The logo as it is stored and printed, or none when it stays too large. */
export async function encodeLogo(file: File): Promise<string | null> {
  // Only a PNG can be transparent; a photo is far smaller as JPEG.
  const type = file.type === 'image/png' ? 'image/png' : 'image/jpeg';
  const logo = (await drawPicture(file, 400, type)).toDataURL(type, 0.8);
  return logo.length > LONGEST ? null : logo;
}
