import { wait } from '../../base/wait';
import { endMove } from '../../viewer/cameras';
import { A } from '../state';

/** A window that delivers no animation frames is not waited for. */
const FRAMES_MS = 250;

/** Ends any camera move and settles once the view has drawn the state that it is in. */
export async function drawNow(): Promise<void> {
  if (A.viewer) endMove(A.viewer);
  drawFrame();
  const frame = () => new Promise(requestAnimationFrame);
  await Promise.race([frame().then(frame), wait(FRAMES_MS)]);
  drawFrame();
}

function drawFrame(): void {
  try {
    A.viewer?.tick();
    A.viewer?.onAfterRender?.();
  } catch (error) {
    console.warn('A frame could not be drawn:', error);
  }
}
