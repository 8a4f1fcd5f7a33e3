// A double click on an edge takes the whole loop around a face. Both its clicks were handled as
// clicks, and the preview of the first may have taken the edge away: so the first says what is meant.
import type { DialogField } from '../commands/types';
import { refreshOverlay } from '../display/overlay';
import { edgeLoop } from '../selection/loops';
import type { SelectionItem } from '../selection/types';
import { updateSelInfo } from '../shell/info';
import type { DisplayedBody } from '../../viewer/types';
import { A } from '../state';

interface Aim {
  body: DisplayedBody;
  edge: number;
  /** The face under the pointer, on one side of the edge. */
  face?: number;
  /** What the open command held before. */
  held: SelectionItem[];
}

const edgeField = (): DialogField | null =>
  A.cmd?.activeField?.filter === 'edges' ? A.cmd.activeField : null;

/** Null when no edge is there. */
function aimAt(x: number, y: number): Aim | null {
  const hit = A.viewer.pick(x, y, { edges: true, faces: true });
  const body = A.viewer.bodies.find((one: DisplayedBody) => one.key === hit?.body);
  if (hit?.kind !== 'edge' || !body) return null;
  const side = A.viewer.pick(x, y, { faces: true });
  const face = side?.kind === 'face' && side.bodyRef === body ? side.faceId : undefined;
  const field = edgeField();
  return { body, edge: hit.edge.id, face, held: (field && A.cmd!.values[field.key]) ?? [] };
}

let first: Aim | null = null;
let second: Aim | null = null;

/** Before every click is handled. */
export function noteClick(x: number, y: number): void {
  first = second;
  second = A.mode === 'model' ? aimAt(x, y) : null;
}

export function takeLoop(): void {
  const aim = first;
  first = second = null;
  if (!aim) return;
  const loop = edgeLoop(aim.body, aim.edge, aim.face);
  const field = edgeField();
  if (field) {
    A.cmd!.values[field.key] = aim.held;
    for (const item of loop) A.cmd!.addSelection(field, item, true);
  } else {
    A.selection = loop;
    refreshOverlay();
    updateSelInfo();
  }
}
