// What stands on a face or a sketch: posts with a bore, and walls along open curves.
import { add, dot, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { applyOp, strokePoly, turnsSharply } from '../../bodies';
import { atLeast, lengthOr, orNone, sizeOr, warn } from '../../evaluation';
import {
  attempt,
  circle,
  cut,
  cylinder,
  edgesOf,
  extrude,
  faceIn,
  fillet,
  isValid,
  pointsOnEdge,
  polygonFace,
  wireOf,
} from '../../occt';
import { offsetPlane, toWorld } from '../../planes';
import { noteFollowed, sketchChains, unite } from '../../profiles';
import type { BuiltSketch, FeatureCase, FeatureRecord, KernelShape, PlaneFrame } from '../../types';
import { callByLines, linesOf } from '../beside-lines';
import { footing } from '../picked';
import { feature } from '../registry';
import { grounded } from './foot';
import { sketchOf } from '../sketched/sketch-based';

interface Wall {
  sketch: string /** A rib follows only the curve that holds it. */;
  entity?: string | null;
  thickness?: number;
  depth?: number;
  symmetric?: boolean;
  flip?: boolean;
}

declare module '../../types' {
  interface FeatureFields {
    boss: { p: Vec3; n?: Vec3; height?: number; od?: number; hd?: number; fillet?: number };
    rib: Wall;
    web: Wall;
  }
}

feature('boss', (f, bodies) => {
  const height = lengthOr(f.height, 10, 'height');
  const outside = lengthOr(f.od, 8, 'outer diameter');
  const bore = atLeast(0, sizeOr(f.hd, 3, 'hole diameter'), 'hole diameter');
  if (bore >= outside) throw new Error('The bore must be smaller than the boss');
  const { p, n, targets, ground } = footing(bodies, f, 'boss');
  const post = cylinder(outside / 2, height, p, n);
  const hollow = bore > 0 ? cut(post, [cylinder(bore / 2, height + 0.02, add(p, scale(n, -0.01)), n)]) : post;
  const boss = roundedTop(hollow, add(p, scale(n, height)), n, orNone(f.fillet, 'top fillet'));
  const ring = (diameter: number) => wireOf([circle(p, n, diameter / 2)]);
  const foot = () => faceIn(ring(outside), bore > 0 ? [ring(bore)] : []);
  applyOp(bodies, grounded(boss, foot, n, ground), 'join', f.id, { targets });
});

function roundedTop(post: KernelShape, top: Vec3, n: Vec3, radius: number): KernelShape {
  if (!(radius > 0)) return post;
  const rims = edgesOf(post).filter(edge =>
    pointsOnEdge(edge, [0, 0.3, 0.6]).every(p => Math.abs(dot(sub(p, top), n)) < 1e-6),
  );
  const round = attempt(() => fillet(post, rims, radius));
  if (!round) warn('The rounding does not fit on the boss — it is left out');
  return round ?? post;
}

// ---------- walls along open curves

const wall: FeatureCase = (f, bodies, sketches) => {
  const before = [...bodies];
  applyOp(bodies, walls(f, sketchOf(sketches, f.sketch)), 'join', f.id);
  if (before.length && bodies.length > before.length)
    warn(
      `The ${f.type} touches no body that it could be joined to, so it is one of its own — check its depth and direction`,
    );
};
feature('rib', wall);
feature('web', wall);

function walls(f: FeatureRecord, sketch: BuiltSketch): KernelShape {
  const only = f.type === 'rib' ? f.entity : null;
  const chains = sketchChains(sketch).filter(chain => !chain.closed && (!only || chain.ids.includes(only)));
  if (!chains.length) throw new Error(`Draw an open line/curve in the sketch for the ${f.type}`);
  noteFollowed(sketch, chains, only);
  const depth = sizeOr(f.depth, 10, 'depth');
  const thickness = Math.abs(sizeOr(f.thickness, 2, 'thickness'));
  const { plane } = sketch;
  const base = f.symmetric ? offsetPlane(plane, -depth / 2) : plane;
  const along = scale(plane.n, f.flip && !f.symmetric ? -depth : depth);
  const lines = linesOf(sketch);
  const made = chains.flatMap(({ pts }) => strokes(pts, thickness, base));
  return unite(made.map(face => callByLines(extrude(face, along), face, plane.n, lines)));
}

/** The ground of a wall. Where its curve comes back to itself or turns sharply, each piece of it has its own. */
function strokes(pts: Vec2[], thickness: number, plane: PlaneFrame): KernelShape[] {
  const stroke = (line: Vec2[]) => polygonFace(strokePoly(line, thickness / 2).map(p => toWorld(plane, p)));
  const whole = turnsSharply(pts) ? undefined : stroke(pts);
  return whole && isValid(whole) ? [whole] : pts.slice(1).map((p, i) => stroke([pts[i], p]));
}
