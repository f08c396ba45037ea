import { spoken } from './dictionary';

interface Size {
  width: number;
  height: number;
}

/**
 * Draws a picture file on a canvas. `size` is its maximum width, or a function that returns its new size. Throws if the
 * file is no picture.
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
    // JPEG has no transparency: transparent parts would become black.
    surface.fillStyle = 'white';
    surface.fillRect(0, 0, canvas.width, canvas.height);
  }
  surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/**
 * An `<img>` shows each photo upright, however the camera was held. With `createImageBitmap`, older iPads and iPhones
 * would return the photo lying on its side and cut off.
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

/** Calculates the size of a picture that is shrunk so that no side is longer than `longest`. */
export const within =
  (longest: number) =>
  ({ width, height }: Size): Size => {
    const longer = Math.max(width, height, longest);
    return {
      width: Math.floor((width * longest) / longer),
      height: Math.floor((height * longest) / longer),
    };
  };

/** Converts a picture's data URL to a file. */
export function fileFromDataUrl(dataAddress: string): Blob {
  const [, type, content] = /^data:([^;]*);base64,(.*)$/.exec(dataAddress)!;
  return new Blob([Uint8Array.from(atob(content!), (letter) => letter.charCodeAt(0))], { type });
}

/** Shrinks a photo for weak networks. A PDF file is returned unchanged. */
export async function compressImageFile(file: File): Promise<File> {
  if (file.type === 'application/pdf') return file;
  const canvas = await drawPicture(file, 1000, 'image/jpeg');
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.7));
  if (!photo) throw new Error(spoken('immagine troppo grande.', 'picture too large.'));
  return new File([photo], file.name.replace(/\.[^./]+$/, '.jpg'), { type: photo.type });
}
