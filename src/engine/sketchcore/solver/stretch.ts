// Stretches what a dimension hangs on along its direction, so that all outlines stay whole.
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, perp, sub, unit } from '../../../base/vec2';
import { lineDir } from '../curves';
import { eachParam, getPt } from '../points';
import type { SketchConstraint, SketchEntity } from '../types';

/** The direction in which a dimension measures, and a point that may stay. */
function axisOf({ t, mode, refs }: SketchConstraint, ents: SketchEntity[]): { u: Vec2; from: Vec2 } | null {
  const lines = refs.map(ref => ents.find(e => e.id === ref.e));
  const [first, second] = lines;
  if (t === 'len' && first?.t === 'line') return { u: unit(lineDir(first)), from: first.a };
  if (t === 'pldist' && second?.t === 'line') return { u: unit(perp(lineDir(second))), from: second.a };
  if (t !== 'dist') return null;
  const [p, q] = refs.map(ref => getPt(ents, ref));
  if (!p || !q) return null;
  return { u: mode === 'h' ? [1, 0] : mode === 'v' ? [0, 1] : unit(sub(q, p)), from: p };
}

export function stretch(ents: SketchEntity[], dim: SketchConstraint, by: number): void {
  const axis = axisOf(dim, ents);
  if (!axis) return;
  const u: Vec2 = [...axis.u];
  const from: Vec2 = [...axis.from];
  for (const e of ents) {
    if (e.proj) continue;
    const points = new Set<Vec2>();
    eachParam(e, o => {
      if (Array.isArray(o)) points.add(o as Vec2);
    });
    for (const p of points) {
      const [x, y] = add(p, mul(u, (by - 1) * dot(sub(p, from), u)));
      p[0] = x;
      p[1] = y;
    }
  }
}
