// Records the 3D view as a WebM video. The view's own canvas is see-through, so each frame is laid on its ground.
import { withEnding } from '../../base/file-names';
import type { ExportedFile } from '../document/write';
import { A } from '../state';
import { wait } from '../../base/wait';

const TYPES = ['video/webm;codecs=vp9', 'video/webm;codecs=vp8', 'video/webm'];

export const canFilm = (): boolean =>
  !!globalThis.MediaRecorder && 'captureStream' in A.viewer.renderer.domElement;

/** Under a name that every player takes. */
export const videoFile = (name: string, data: Uint8Array): ExportedFile => ({
  name: withEnding(name.replace(/[^\w.-]+/g, '_'), 'webm'),
  data,
  kind: 'WebM video',
});

export interface Filming {
  fps: number;
  /** How long the last picture is held, in milliseconds. */
  tail: number;
  /** Paints what lies over the view, in the view's own pixels. */
  overlay?(g: CanvasRenderingContext2D): void;
}

/** The video of what the view shows until `action` has settled. */
export async function film(
  { fps, tail, overlay }: Filming,
  action: () => Promise<unknown>,
): Promise<Uint8Array> {
  const { viewer } = A;
  const source = viewer.renderer.domElement;
  const canvas = document.createElement('canvas');
  // Video encoders want even sides.
  const [width, height] = [(canvas.width = source.width & ~1), (canvas.height = source.height & ~1)];
  const g = canvas.getContext('2d', { alpha: false })!;
  const ground = getComputedStyle(viewer.container).backgroundColor;
  const stopCopying = viewer.on('drawn', () => {
    g.fillStyle = ground;
    g.fillRect(0, 0, width, height);
    g.drawImage(source, 0, 0, width, height);
    g.save();
    g.scale(width / source.clientWidth, height / source.clientHeight);
    overlay?.(g);
    g.restore();
    viewer.requestRender(); // a picture that stands still needs frames too
  });
  const stream = canvas.captureStream(fps);
  try {
    const mimeType = TYPES.find(type => MediaRecorder.isTypeSupported(type)) ?? 'video/webm';
    const recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond: 8_000_000 });
    const pieces: Blob[] = [];
    recorder.ondataavailable = ({ data }) => data.size && pieces.push(data);
    const stopped = new Promise(done => (recorder.onstop = done));
    // The encoder takes a moment to start, and on a busy computer a long one.
    const started = new Promise(done => (recorder.onstart = done));
    recorder.start(100);
    viewer.tick();
    await Promise.race([started, stopped, wait(30_000)]);
    await action();
    viewer.tick();
    await wait(tail);
    recorder.stop();
    await stopped;
    if (!pieces.length)
      throw new Error('Nothing could be recorded. Keep the window in sight while it records.');
    return new Uint8Array(await new Blob(pieces, { type: 'video/webm' }).arrayBuffer());
  } finally {
    stopCopying();
    for (const track of stream.getTracks()) track.stop();
  }
}
