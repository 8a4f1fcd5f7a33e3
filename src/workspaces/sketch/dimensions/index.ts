// The dimension tool: picks one or two things, shows the dimension that they make at the pointer, places
// it with the next click, and asks for its value.
import { roundTo } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import {
  type LineEntity,
  redundant,
  type SketchConstraint,
  type SketchEntity,
} from '../../../engine/sketchcore';
import { report } from '../../../ui/errlog';
import { toast, toastWhile } from '../../../ui/messages';
import { cid } from '../edit';
import { dropClicks } from '../new-shape';
import type { SketchEditor } from '../sketch-editor';
import { addTool, type UnderClick } from '../tools/table';
import type { PickItem } from '../types';
import { editDim } from './edit';
import { currentValue, distMode, isSupplement } from './measure';
import { pendingFrom } from './pending';

export { editDim, setDimension } from './edit';
export { distMode } from './measure';

type Click = Pick<UnderClick, 'point' | 'curve' | 'at'> & Partial<Pick<UnderClick, 'x' | 'y'>>;

export function dimClick(s: SketchEditor, click: Click): void {
  if (s.making.dimension && !isSecondPick(s, click)) {
    if (click.at) placeDimension(s, click.at);
    return;
  }
  const { point, curve, at } = click;
  if (!point && !curve) return void tellOfEdge(s, click);
  const item: PickItem = point ? { pt: point.ref, p: point.p } : { e: curve!.id };
  const { making } = s;
  making.pick.push(item);
  making.dimension = pendingFrom(s, making.pick);
  if (!making.dimension && making.pick.length > 1) {
    making.pick = [item];
    making.dimension = pendingFrom(s, making.pick);
  }
  s.cursor = at;
  s.render();
}

/** An edge of the model looks like a curve, but a sketch cannot hold on to it. */
function tellOfEdge(s: SketchEditor, { x, y }: Click): void {
  const { A, tool } = s;
  if (x !== undefined && y !== undefined && s.v.pick(x, y)?.kind === 'edge')
    toastWhile(
      () => A.mode === 'sketch' && s.tool === tool,
      'That is an edge of the model. Project it first (P).',
    );
}

/** With one curve picked, a click on something else goes on picking; any other click places. */
function isSecondPick(s: Pick<SketchEditor, 'pick'>, { point, curve }: Click): boolean {
  const first = s.pick[0]?.e;
  if (s.pick.length !== 1 || !first) return false;
  return point ? point.ref.e !== first : !!curve && curve.id !== first;
}

function placeDimension(s: SketchEditor, at: Vec2): void {
  const { kind: t, refs } = s.making.dimension!;
  dropClicks(s);
  const dim: SketchConstraint = { id: cid(), t, refs, lp: at };
  if (t === 'dist') dim.mode = distMode(s, refs, at);
  if (
    t === 'angle' &&
    isSupplement(
      refs.map(r => s.E(r.e) as LineEntity),
      at,
    )
  )
    dim.sup = true;
  dim.v = roundTo(currentValue(s, dim), 4);
  if (isSet(s.ents, s.cons, dim)) {
    toast('That size is already set by the other dimensions and constraints');
    s.render();
    return;
  }
  s.push();
  s.cons.push(dim);
  s.analyze();
  s.render();
  editDim(s, dim);
}

function isSet(ents: SketchEntity[], cons: SketchConstraint[], dim: SketchConstraint): boolean {
  try {
    return redundant(ents, cons, dim);
  } catch (error) {
    report('sketch', error);
    return false;
  }
}

addTool('dimension', { click: dimClick });
