// Where a plane goes through a body, as curves in the plane's own coordinates.
import { inSteps } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { meshSection } from '../../meshops';
import { planeSection, pointsOnEdge, segmentOf } from '../occt';
import { toLocal } from '../planes';
import type { KernelShape, PlaneFrame } from '../types';

export type SectionCurve = { t: 'line'; a: Vec2; b: Vec2 } | { t: 'spline'; pts: Vec2[]; closed: boolean };

/** A spline through fewer points cuts the ends of a slanted ellipse short. */
const STEPS = 32;

export function sectionCurves(shape: KernelShape, plane: PlaneFrame): SectionCurve[] {
  const runs = shape.faceted
    ? meshSection(shape.faceted.mesh, plane)
    : planeSection(shape, plane).map(edge => segmentOf(edge) ?? pointsOnEdge(edge, inSteps(STEPS)));
  return runs.map(run => {
    const pts = run.map(p => toLocal(plane, p));
    if (pts.length === 2) return { t: 'line', a: pts[0], b: pts[1] };
    const closed = Math.hypot(pts[0][0] - pts[STEPS][0], pts[0][1] - pts[STEPS][1]) < 1e-6;
    return { t: 'spline', pts: closed ? pts.slice(0, -1) : pts, closed };
  });
}
