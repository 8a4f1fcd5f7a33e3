// A storyboard as a video, recorded while it plays, or as numbered pictures.
import { canFilm, type Film, film, videoFile } from '../../app/display/film';
import { exportFile } from '../../app/document/write';
import { A } from '../../app/state';
import { safeName } from '../../base/file-names';
import { wait } from '../../base/wait';
import { animDuration } from '../../engine/storyboard/pose';
import { toast } from '../../ui/messages';
import { paintCallouts } from './callouts';
import { animPlay, animSeek } from './player';
import { animBoard } from './state';

/** What was played until it ended or was stopped. */
export async function recordStoryboard(fps?: number): Promise<Film & { whole: boolean }> {
  if (!canFilm()) throw new Error('Video recording is not available here');
  // Back to the beginning before the film starts, so its first pictures do not show a later pose.
  // This also ends a playback that is still running.
  animSeek(0);
  let whole = false;
  const play = async () => void (whole = await animPlay());
  // A rate that is missing, zero or negative becomes 30. The film calls play itself, which sets
  // whole by the time it settles.
  const made = await film({ fps: fps && fps > 0 ? fps : 30, tail: 200, overlay: paintCallouts }, play);
  return { ...made, whole };
}

export async function animPublish({ name, fps }: { name?: string; fps?: number }): Promise<void> {
  const board = animBoard();
  if (!board || A.workspace !== 'animation') return;
  if (canFilm()) toast('Recording the storyboard…');
  const made = await recordStoryboard(fps);
  // A recording that was cut short is still saved here, with a remark. The script service refuses
  // it instead.
  const lost = made.whole ? made.lost : 'but only as far as the storyboard was played: something stopped it';
  await exportFile({ ...videoFile(name || board.name, made.video), said: 'Video saved', lost });
}

const FRAMES_A_SECOND = 10;
/**
 * Both the mark of a running job and the signal to end it: stopFrames clears it, and the loop
 * notices after its next wait.
 */
let rendering = false;

/** As Escape does. False when there was nothing to stop. */
export function stopFrames(): boolean {
  const stopped = rendering;
  rendering = false;
  return stopped;
}

export async function animPublishFrames(): Promise<void> {
  const board = animBoard();
  if (!board || rendering) return;
  // 1.1 x 10 is a little more than 11.
  const last = Math.ceil(animDuration(board) * FRAMES_A_SECOND - 1e-9);
  toast(`Rendering ${last} frames… Esc stops it.`);
  const pictures: Blob[] = [];
  rendering = true;
  try {
    // Both ends are included: 1.1 s gives last = 11 and pictures at 0, 0.1 and so on to 1.1. At
    // 1.15 s last is 12, and animSeek holds the final one at 1.15.
    for (let i = 0; i <= last; i++) {
      // Leaves the browser time to handle an Escape between two pictures.
      await wait(20);
      if (!rendering || animBoard() !== board || A.workspace !== 'animation') return void toast('Cancelled');
      animSeek(i / FRAMES_A_SECOND);
      pictures.push(await A.viewer.renderImage(1280, 720));
    }
  } finally {
    // Also reached when a picture fails; a flag left standing would make later calls return at
    // once.
    rendering = false;
  }
  const saved = await savePictures(safeName(board.name), pictures);
  toast(saved ? `${saved} frames saved` : 'Cancelled');
}

/** Into one folder that the user chooses. A page without a host downloads the first. */
async function savePictures(name: string, pictures: Blob[]): Promise<number> {
  const host = globalThis.kelderonHost;
  const folder = await host?.pickDir();
  // With a host and a folder all pictures are saved; with a host but no folder none are, which the
  // caller reports as cancelled.
  const saved = host ? (folder ? pictures : []) : pictures.slice(0, 1);
  for (const [i, picture] of saved.entries()) {
    // Padded to four digits so that the files sort in playing order: picture 7 ends in _0007.png.
    const file = `${name}_${String(i).padStart(4, '0')}.png`;
    const path = host && folder ? await host.joinPath([folder, file]) : null;
    await exportFile({ name: file, data: new Uint8Array(await picture.arrayBuffer()), path });
  }
  return saved.length;
}
