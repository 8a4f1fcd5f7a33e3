// Pictures into a drawing, and the drawing as a picture.
import { pickBinary } from '../../app/insert/pick';
import { fromBase64 } from '../../base/base64';
import { fileName } from '../../base/file-names';

/** Pixels. A picture lies in the design file and in every undo step. */
const LARGEST = 1600;
const PIXELS_PER_MM = 300 / 25.4;

function onWhite(picture: CanvasImageSource, width: number, height: number): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const paint = canvas.getContext('2d', { willReadFrequently: true, alpha: false })!;
  paint.fillStyle = '#fff';
  paint.fillRect(0, 0, width, height);
  paint.drawImage(picture, 0, 0, width, height);
  return canvas;
}

/** Null when the user cancelled. */
export async function pickPicture() {
  const file = await pickBinary({
    name: 'Pictures',
    extensions: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'],
  });
  if (!file) return null;
  const picture = await createImageBitmap(new Blob([fromBase64(file.base64)])).catch(cause => {
    throw new Error('Could not read that picture', { cause });
  });
  const share = Math.min(1, LARGEST / Math.max(picture.width, picture.height));
  const [pw, ph] = [picture.width, picture.height].map(pixels => Math.max(1, Math.round(pixels * share)));
  return { pw, ph, src: onWhite(picture, pw, ph).toDataURL('image/jpeg', 0.9), name: fileName(file.path) };
}

/** At 300 dots to the inch; `w` and `h` in millimetres. */
export async function svgAsPng(svg: string, w: number, h: number): Promise<Uint8Array> {
  const picture = new Image();
  picture.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
  await picture.decode().finally(() => URL.revokeObjectURL(picture.src));
  const canvas = onWhite(picture, Math.round(w * PIXELS_PER_MM), Math.round(h * PIXELS_PER_MM));
  const png = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve));
  canvas.width = 0; // half a gigabyte for A0
  if (!png) throw new Error('the sheet is too large for one picture');
  return new Uint8Array(await png.arrayBuffer());
}
