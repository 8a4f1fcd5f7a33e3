// Text and shapes of a sketch raised on a face, or sunk into it.
import { scale } from '../../../../base/vec';
import { profileRegions } from '../../../arrange';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp, keptBy, touching } from '../../bodies';
import { evaluation, sizeOr, warn } from '../../evaluation';
import { distance, extrude, facesOf } from '../../occt';
import { offsetPlane } from '../../planes';
import { onPlane, regionDrawing, unite } from '../../profiles';
import type { BodyRecord, KernelShape, PlaneFrame } from '../../types';
import { liesIn, markFace } from '../on-face';
import { describeFeature, feature } from '../registry';
import { OVERLAP } from './beside-wall';
import { countPieces, warnOfLostMarks } from './lost-marks';
import { sketchOf } from './sketch-based';

declare module '../../types' {
  interface FeatureFields {
    emboss: ProfilePick & {
      sketch: string;
      depth?: number;
      deboss?: boolean;
      /** As scripts make it: where the sketch lies on one body, it is joined to no other. */
      onOne?: boolean;
    };
  }
}

describeFeature('emboss', { fromAreas: true });
feature('emboss', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.sketch);
  const regions = profileRegions(sketch, f);
  if (!regions.length) throw new Error('No closed profiles (text or shapes) in the sketch');
  const depth = Math.abs(sizeOr(f.depth, 1, 'depth'));
  const up = f.deboss ? -1 : 1;
  const drawings = regions.map(regionDrawing);
  const anyBody = !f.deboss || !evaluation.opTargets;
  const under = f.joins || f.onOne ? bodiesUnder(bodies, sketch.plane, drawings) : [];
  const on = f.joins && under.length ? theOne(under) : under.length === 1 ? under[0] : undefined;
  if (anyBody && markFace(on ? [on] : bodies, sketch.plane, drawings, up * depth)) return;

  const base = offsetPlane(sketch.plane, -up * OVERLAP);
  const along = scale(base.n, up * (depth + OVERLAP));
  const marks = drawings.map(drawing => extrude(onPlane(drawing, base), along));
  const mark = unite(marks);
  // On a round or free-form wall the sketch lies on no face, but runs through the wall.
  const target = on ?? (f.joins ? theOne(preferKept(touching(bodies, mark))) : undefined);
  const before = countPieces(bodies);
  applyOp(bodies, mark, f.deboss ? 'cut' : 'join', f.id, target && { targets: [target.key] });
  if (bodies.length > before.size)
    warn(`The sketch lies on no face, so its shapes are bodies of their own — ${ON_FACE}`);
  warnOfLostMarks(bodies, before, marks, { drawings, plane: sketch.plane, depth, isSunk: !!f.deboss });
});

/** The bodies on whose faces the drawings lie. */
function bodiesUnder(bodies: BodyRecord[], plane: PlaneFrame, drawings: KernelShape[]): BodyRecord[] {
  const placed = drawings.map(drawing => onPlane(drawing, plane));
  const under = touchingAmong(bodies).filter(({ shape }) =>
    facesOf(shape).some(
      face => liesIn(plane, face) && placed.some(drawing => distance(face, drawing) < 1e-4),
    ),
  );
  return preferKept(under);
}

/** An edit may take it to another body. Where it reaches several, it stays on its own. */
function preferKept(under: BodyRecord[]): BodyRecord[] {
  const own = under.filter(({ key }) => keptBy(evaluation.joins)?.includes(key));
  return own.length ? own : under;
}

const ON_FACE = 'draw it on the face that is to be embossed, or on a plane that runs through the wall';

function theOne(under: BodyRecord[]): BodyRecord {
  if (under.length === 1) {
    if (evaluation.CUR) evaluation.CUR.touched = [under[0].key];
    return under[0];
  }
  throw new Error(
    under.length
      ? `The sketch lies on ${under.map(({ name }) => name).join(' and ')} — draw it on the one that is meant`
      : `The sketch lies on no face — ${ON_FACE}`,
  );
}

function touchingAmong(bodies: BodyRecord[]): BodyRecord[] {
  const { joins } = evaluation;
  return Array.isArray(joins) ? bodies.filter(({ key }) => joins.includes(key)) : bodies;
}
