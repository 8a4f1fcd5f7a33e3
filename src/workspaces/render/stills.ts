// Still pictures of the view: into the gallery for the user, into a file for a script.
import { rebuild } from '../../app/document/rebuild';
import { drawNow } from '../../app/display/draw-now';
import { exportFile } from '../../app/document/write';
import { A } from '../../app/state';
import { fileName } from '../../base/file-names';
import { wait } from '../../base/wait';
import { toast } from '../../ui/messages';
import { imageKind, showRenderGallery } from './gallery';
import { inRenderLook, sceneNow } from './scene';
import type { RenderedImage } from './state';

interface Finish {
  quality?: 'standard' | 'final';
  transparent?: boolean;
}

export interface StillValues extends Finish {
  where: 'local' | 'cloud';
  /** "viewport", "custom", or one of the sizes that fill `w` and `h`. */
  size: string;
  w: number;
  h: number;
  format: RenderedImage['ext'];
}

/** Of either side, in pixels: what a canvas can hold. */
const LARGEST = 16384;

async function still(w: number, h: number, format: RenderedImage['ext'], { quality, transparent }: Finish) {
  if (![w, h].every(side => side >= 1 && side <= LARGEST))
    throw new Error(`Width and height must be from 1 to ${LARGEST} pixels`);
  // A JPEG has no see-through pixels: they would come out black.
  const options = {
    ssaa: quality === 'standard' ? 1 : 2,
    transparent: transparent && format === 'png',
    format,
  };
  return A.viewer.renderImage(Math.round(w), Math.round(h), options);
}

const bytesOf = async (picture: Blob) => new Uint8Array(await picture.arrayBuffer());

/** The largest part of the view that has the aspect ratio of the scene. */
function viewSize(): number[] {
  const [w, h] = A.viewer.paneSize;
  const [across, up] = String(sceneNow().aspect).split(':').map(Number);
  return up ? [Math.min(w, (h * across) / up), Math.min(h, (w * up) / across)] : [w, h];
}

export async function renderStill(v: StillValues): Promise<void> {
  if (v.where === 'cloud')
    return void toast('Cloud rendering is not offered — Kelderon renders on this computer');
  const [w, h] = (v.size === 'viewport' ? viewSize() : [v.w || 1920, v.h || 1080]).map(Math.round);
  try {
    const picture = await inRenderLook(async () => {
      toast(`Rendering ${w} × ${h}…`);
      await wait(60); // for the message to be seen
      return still(w, h, v.format, v);
    });
    const [url, when] = [URL.createObjectURL(picture), new Date().toLocaleString()];
    A.renders.push({
      name: `${A.docName} ${w}x${h}`,
      url,
      w,
      h,
      when,
      buf: await bytesOf(picture),
      ext: v.format,
    });
    showRenderGallery();
  } catch (error) {
    toast(`Render failed: ${(error as Error).message}`, 'err');
  }
}

export async function renderImage(path: string | null, width: number, height: number, finish: Finish = {}) {
  const format = /\.jpe?g$/i.test(path ?? '') ? 'jpg' : 'png';
  const picture = await inRenderLook(async () => {
    rebuild();
    A.viewer.fit();
    await drawNow(); // the camera has arrived, however slow the frames are
    return still(width, height, format, finish);
  });
  const name = fileName(path) || `${A.docName} render.png`;
  return exportFile({ name, data: await bytesOf(picture), kind: imageKind(format), path });
}
