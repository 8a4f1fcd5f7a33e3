// Whether a leaning end mill stands in the part. Heights seen from above cannot tell: the shank may lean
// into a wall that the tip is well clear of.
import { add, cross, dot, scale, squareTo, sub, type Vec2, type Vec3 } from '../../../base/vec';
import { crs } from '../../../base/vec2';
import { RayTree } from '../../inspect/ray-tree';
import { segmentDistance } from './regions';
import { type MillShape, riseAt } from '../tools';
import type { CamBody } from '../types';

/** A tool that runs along a face touches it. */
const TOUCH = 0.02;

/** What lies above z = 0 of a triangle, seen along z. */
function partAbove(corners: Vec3[]): Vec2[] {
  const outline: Vec2[] = [];
  corners.forEach((b, i) => {
    const a = corners[(i + 2) % 3];
    const t = a[2] / (a[2] - b[2]);
    if (a[2] > 0 !== b[2] > 0) outline.push([a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1])]);
    if (b[2] > 0) outline.push([b[0], b[1]]);
  });
  return outline;
}

function meetsDisc(outline: Vec2[], radius: number): boolean {
  const before = (i: number) => outline.at(i - 1)!;
  if (outline.some((point, i) => segmentDistance(0, 0, before(i), point) < radius)) return true;
  const turns = outline.map((point, i) => crs(before(i), point));
  return turns.length > 0 && (turns.every(turn => turn > 1e-9) || turns.every(turn => turn < -1e-9));
}

export class ToolGuard {
  private readonly trees: RayTree[];
  /** The tool as cylinders without a top, which fill its rounded corner in steps. */
  private readonly cylinders: { from: number; radius: number }[];

  constructor(bodies: CamBody[], shape: MillShape) {
    this.trees = bodies.map(({ mesh }) => new RayTree(mesh));
    this.cylinders = (shape.corner ? [0, 0.1, 0.4] : [0])
      .map(less => shape.radius - less * shape.corner)
      .map(radius => ({ from: riseAt(shape, radius) + TOUCH, radius: radius - TOUCH }));
  }

  /** The axis is a unit vector from the tip to the spindle. */
  fouls(tip: Vec3, axis: Vec3): boolean {
    const u = squareTo(axis);
    const v = cross(axis, u);
    return this.cylinders.some(({ from, radius }) => {
      const base = add(tip, scale(axis, from));
      const seen = (corner: Vec3): Vec3 => {
        const to = sub(corner, base);
        return [dot(to, u), dot(to, v), dot(to, axis)];
      };
      return this.trees.some(tree =>
        tree.someNear(base, axis, radius, corners => meetsDisc(partAbove(corners.map(seen)), radius)),
      );
    });
  }
}
