// The handles of the open command, made anew from its values whenever they may have changed.
import { toRadians } from '../../base/numbers';
import { type Mat4, m4Dir, m4I, m4Pt, norm } from '../../base/vec';
import { onDialogDrawn } from '../commands/hooks';
import type { Command, ManipHandle } from '../commands/types';
import { bodyUnder, displayedBody } from '../display/displayed-body';
import { handleAt, showHandles } from '../display/handles';
import { A } from '../state';
import { placeBox } from './box';
import { ringStart } from './rays';
import { manips, numberOf } from './shown';

function updateManip(): void {
  if (!A.viewer) return;
  manips.splice(0, Infinity, ...(A.cmd ? handlesOf(A.cmd) : []));
  const { cmd } = A;
  drawnAt = A.viewer.pixelSize();
  showHandles(
    manips.map(handle => {
      const value = handle.rel ? 0 : numberOf(cmd!, handle.key);
      const knob = handle.ring ? { x: ringStart(handle.n), angle: toRadians(value) } : undefined;
      return { handle, value, knob };
    }),
  );
  A.viewer.afterTick = manips.length ? eachFrame : null;
  placeBox();
}

/** Handles stand on what was picked first, which a driven joint may show elsewhere. */
function awayOf(cmd: Command): Mat4 | undefined {
  const [first] = cmd.allSelections();
  const sketch = first && 'sketch' in first ? first.sketch : cmd.profileSketch;
  return first && 'body' in first
    ? displayedBody(first.body)?.away
    : sketch
      ? bodyUnder(sketch)?.away
      : undefined;
}

/** While picks are missing, a definition may not be able to say where its handles stand. */
function handlesOf(cmd: Command): ManipHandle[] {
  try {
    const away = awayOf(cmd) ?? m4I();
    return (cmd.def.manip?.(cmd) ?? []).map(handle => ({
      ...handle,
      o: m4Pt(away, handle.o),
      n: norm(m4Dir(away, handle.n)),
    }));
  } catch {
    return [];
  }
}

let drawnAt = 0;

/** The box follows the view. Handles keep their size on the screen. */
function eachFrame(): void {
  if (Math.abs(A.viewer.pixelSize() / drawnAt - 1) > 0.02) manipSoon();
  placeBox();
}

let asked = false;

/** Once in the next frame, however often it is asked for. */
function manipSoon(): void {
  if (asked) return;
  asked = true;
  requestAnimationFrame(() => {
    asked = false;
    updateManip();
  });
}

onDialogDrawn.fill(() => (A.dragging ? manipSoon() : updateManip()));

export function manipHit(x: number, y: number): ManipHandle | null {
  const index = A.cmd ? handleAt(x, y) : null;
  return index === null ? null : (manips[index] ?? null);
}
