// One look at what lies under the pointer, by the rules of the moment.
import type { PickHit } from '../../viewer/types';
import { ofKind, pickToItem, plainItem, pickAt } from '../selection/items';
import { sketchPointAt } from '../selection/sketch-points';
import type { PickFilter, SelectionItem } from '../selection/types';
import { A } from '../state';

const RINGS = [3, 6, 9]; // pixels

/** A field that snaps also takes what lies a little beside the pointer. */
function pickNear(x: number, y: number, filter: PickFilter): PickHit | null {
  const hit = pickAt(x, y, filter);
  if (hit || !A.cmd?.activeField?.snap) return hit;
  for (const r of RINGS) {
    for (let turn = 0; turn < 8; turn++) {
      const a = (turn * Math.PI) / 4;
      const near = pickAt(x + r * Math.cos(a), y + r * Math.sin(a), filter);
      if (near) return near;
    }
  }
  return null;
}

/** The body, face, edge or point under the pointer, as the open command or a plain selection takes it. */
export function itemAt(x: number, y: number, filter: PickFilter): SelectionItem | null {
  if (filter.want === 'nothing') return null;
  const onSketch = A.cmd?.activeField?.sketchPoints && sketchPointAt(x, y);
  if (onSketch) return onSketch;
  const hit = pickNear(x, y, filter);
  return A.cmd?.activeField ? ofKind(pickToItem(hit, filter.want), filter.want) : plainItem(hit, filter);
}
