// Records the 3D view as a WebM video. The view's own canvas is see-through, so each frame is laid on its ground.
import { withEnding } from '../../base/file-names';
import type { ExportedFile } from '../document/write';
import { A } from '../state';
import { wait } from '../../base/wait';
import { pictureTimes } from '../../base/webm';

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

export interface Film {
  video: Uint8Array;
  hasEnd: boolean;
  /** What a busy computer had no time for, as it is said behind "saved". */
  lost?: string;
}

/** So long the end is waited for, in milliseconds: some pictures may stand in line before it. */
const PATIENCE = 30_000;
/** With fewer in a second nobody takes them for a movement. */
const FEW_PICTURES = 5;

/** The video of what the view shows until `action` has settled. */
export async function film({ fps, tail, overlay }: Filming, action: () => Promise<unknown>): Promise<Film> {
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
    const recorded = async () => new Uint8Array(await new Blob(pieces, { type: 'video/webm' }).arrayBuffer());
    recorder.ondataavailable = ({ data }) => data.size && pieces.push(data);
    const stopped = new Promise(done => (recorder.onstop = done));
    // The encoder takes a moment to start, and on a busy computer a long one.
    const started = new Promise(done => (recorder.onstart = done));
    const begun = performance.now();
    recorder.start(100);
    viewer.tick();
    await Promise.race([started, stopped, wait(PATIENCE)]);
    await action();
    viewer.tick();
    const end = performance.now();
    // The recorder passes over what comes while it is still at work on earlier pictures, and says nothing.
    const hasRecordedEnd = async () => (pictureTimes(await recorded()).at(-1) ?? 0) >= end - begun;
    const isWaiting = () => recorder.state === 'recording' && performance.now() < end + PATIENCE;
    while (isWaiting() && !(await hasRecordedEnd())) await wait(100);
    await wait(tail);
    recorder.stop();
    await stopped;
    if (!pieces.length)
      throw new Error('Nothing could be recorded. Keep the window in sight while it records.');
    const video = await recorded();
    return { video, ...missingFrom(pictureTimes(video), end - begun) };
  } finally {
    stopCopying();
    for (const track of stream.getTracks()) track.stop();
  }
}

function missingFrom(times: number[], end: number): Omit<Film, 'video'> {
  const last = times.at(-1) ?? 0;
  const hasEnd = last >= end;
  const isFew = times.length < (FEW_PICTURES * last) / 1000;
  const what = !hasEnd
    ? 'but without its end'
    : isFew
      ? `but with no more than ${times.length} pictures`
      : '';
  const lost =
    what && `${what}: the computer was too busy to record it all — close other programs and record it again`;
  return { hasEnd, ...(lost && { lost }) };
}
