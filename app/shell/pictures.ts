import { spoken } from './dictionary';

interface Size {
  width: number;
  height: number;
}

/**
 * Draws a picture file, narrowed to a width but never widened, or in the size that a function gives it. A file that is
 * no picture ends with an error.
 */
export async function drawPicture(
  file: Blob,
  size: number | ((picture: Size) => Size),
  type: 'image/jpeg' | 'image/png',
) {
  const picture = await openPicture(file);
  const canvas = document.createElement('canvas');
  const { naturalWidth, naturalHeight } = picture;
  const { width, height } = (typeof size === 'number' ? upToWidth(size) : size)({
    width: naturalWidth,
    height: naturalHeight,
  });
  canvas.width = width;
  canvas.height = Math.max(1, height);
  const surface = canvas.getContext('2d')!;
  surface.imageSmoothingQuality = 'high';
  if (type === 'image/jpeg') {
    // The format has no transparency, and would show it black.
    surface.fillStyle = 'white';
    surface.fillRect(0, 0, canvas.width, canvas.height);
  }
  surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/**
 * An image element shows each photo the way its camera was held. As a bitmap, older iPads and iPhones give it lying on its side
 * and cut off.
 */
async function openPicture(file: Blob) {
  const picture = new Image();
  picture.src = URL.createObjectURL(file);
  try {
    await picture.decode();
  } catch {
    throw new Error(
      spoken('il file scelto non è un’immagine leggibile.', 'the chosen file is not a readable picture.'),
    );
  } finally {
    URL.revokeObjectURL(picture.src);
  }
  return picture;
}

const upToWidth = (widest: number) => (picture: Size) => {
  const width = Math.min(picture.width, widest);
  return { width, height: Math.round((picture.height * width) / picture.width) };
};

/** The size in which no side of a picture is longer than this. */
export const within =
  (longest: number) =>
  ({ width, height }: Size): Size => {
    const longer = Math.max(width, height, longest);
    return {
      width: Math.floor((width * longest) / longer),
      height: Math.floor((height * longest) / longer),
    };
  };

/** The file that a picture's data address holds. */
export function fileOf(dataAddress: string): Blob {
  const [, type, content] = /^data:([^;]*);base64,(.*)$/.exec(dataAddress)!;
  return new Blob([Uint8Array.from(atob(content!), (letter) => letter.charCodeAt(0))], { type });
}

/** Makes a photo small enough to be sent from anywhere. A PDF file passes through as it is. */
export async function compressImageFile(file: File): Promise<File> {
  if (file.type === 'application/pdf') return file;
  const canvas = await drawPicture(file, 1000, 'image/jpeg');
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.7));
  if (!photo) throw new Error(spoken('immagine troppo grande.', 'picture too large.'));
  return new File([photo], file.name.replace(/\.[^./]+$/, '.jpg'), { type: photo.type });
}
