// A double click on an edge takes the whole loop around a face. Both its clicks were handled as
// clicks, and the preview of the first may have taken the edge away: so the first says what is meant.
import { openEdgeLoop } from '../commands/hooks';
import type { DialogField } from '../commands/types';
import { displayedBody } from '../display/displayed-body';
import { isCornerItem } from '../selection/corners';
import { pickAt } from '../selection/items';
import { edgeLoop, openChain } from '../selection/loops';
import { select } from '../selection/select';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';

openEdgeLoop.fill(openChain);

interface Aim {
  at: Press;
  /** Null when no edge is there. */
  loop: (() => SelectionItem[]) | null;
  /** What the open command held before. */
  held: SelectionItem[];
}

/** A pointer event, as far as it matters here. */
type Press = Pick<MouseEvent, 'clientX' | 'clientY' | 'timeStamp'>;

const TOGETHER = { ms: 1000, px: 5 };

const together = (a: Press, b: Press) =>
  b.timeStamp - a.timeStamp < TOGETHER.ms &&
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) < TOGETHER.px;

const edgeField = (): DialogField | null =>
  A.cmd?.activeField?.filter === 'edges' ? A.cmd.activeField : null;

let first: Aim | null = null;

/** Before every click is handled. */
export function noteClick(at: Press): void {
  if (first && together(first.at, at)) return;
  const field = edgeField();
  const held = (field && A.cmd!.values[field.key]) ?? [];
  first = { at, held, loop: A.mode === 'model' ? loopAt(at.clientX, at.clientY) : null };
}

function loopAt(x: number, y: number): Aim['loop'] {
  const hit = pickAt(x, y, { edges: true, faces: true });
  const body = displayedBody(hit?.body);
  if (hit?.kind !== 'edge' || !body) return null;
  return () => edgeLoop(body, hit.edge.id);
}

export function takeLoop(at: Press): void {
  const aim = first;
  first = null;
  if (!aim?.loop || !together(aim.at, at)) return;
  const field = edgeField();
  if (field) {
    A.cmd!.values[field.key] = aim.held;
    const items = aim.loop().filter(item => !field.corners || isCornerItem(item));
    for (const item of items) A.cmd!.addSelection(field, item, true);
  } else select(aim.loop());
}
