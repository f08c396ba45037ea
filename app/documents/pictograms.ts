import { html } from 'lit-html';
import { label, type TextKey } from '../shell/dictionary';

/** The hazard pictograms, with their image files in `app/public`. */
export const GHS_ICONS: Readonly<Record<string, string>> = {
  esplosivo: 'Esplosivo.png',
  infiammabile: 'Infiammabile.png',
  corrosivo: 'Corrosivo.png',
  tossicita_acuta: 'Tossicità Acuta.png',
  irritante: 'Irritante.png',
  cancerogeno: 'Carcerogeno.png',
  inquinante: 'Inquinante.png',
};

/** The names of the hazard pictograms for chemicals, in the order in which the form shows them. */
const NAMES: [id: string, name: TextKey][] = [
  ['esplosivo', 'doc_sds_ghs_esplosivo'],
  ['infiammabile', 'doc_sds_ghs_infiammabile'],
  ['corrosivo', 'doc_sds_ghs_corrosivo'],
  ['tossicita_acuta', 'doc_sds_ghs_tossico'],
  ['irritante', 'doc_sds_ghs_irritante'],
  ['cancerogeno', 'doc_sds_ghs_salute'],
  ['inquinante', 'doc_sds_ghs_inquinante'],
];

/** Calls `make` for each hazard pictogram, and returns the results. `shown` is the pictogram's image with its name. */
export const forEachPictogram = <T>(make: (id: string, shown: unknown) => T) =>
  NAMES.map(([id, name]) =>
    make(
      id,
      html`<img class="pictogram" src=${GHS_ICONS[id]} alt="" width="32" height="32" /> ${label(name)}`,
    ),
  );

/** The image of a pictogram, or its name if it is unknown. */
export const pictogram = (id: string) =>
  Object.hasOwn(GHS_ICONS, id)
    ? html`<img class="pictogram" src=${GHS_ICONS[id]} alt=${id} title=${id} width="32" height="32" />`
    : html`<span class="chip">${id}</span>`;

/** Loads an image, and returns it as a PNG data URL, which a PDF can contain. */
export async function getBase64ImageFromUrl(address: string): Promise<string> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  await picture.decode().catch(() => {
    throw new Error(`Errore caricamento immagine: ${address}`);
  });
  const canvas = document.createElement('canvas');
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  return canvas.toDataURL('image/png');
}
