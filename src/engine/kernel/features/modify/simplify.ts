// Bodies that came without a history: their faces merged, replaced by a simple solid, taken out, or laid
// side by side.
import { cross, dist, dot, len, m4Move, mid, sub, type Vec3 } from '../../../../base/vec';
import { carry, existingBody, findBody } from '../../bodies';
import { attempt, bounds, boxBetween, cylinder, facesOf, mergeFaces, trianglesOf } from '../../occt';
import { atLeast, orNone, sizeOr, warn } from '../../evaluation';
import { isTakenIn } from '../../missing';
import type { KernelShape } from '../../types';
import { pickedBodies } from '../picked';
import { deleteEmptied, dropEmptied } from '../assembly/components';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    arrange: { bodies?: string[]; width?: number; gap?: number; floor?: boolean };
    mergefaces: object;
    /**
     * `unjoins`: with its last body a component goes out of its joints. In older designs they drive on what is left.
     * `comp`: the component itself is deleted with it. For one that is empty already, no body is named.
     */
    remove: { unjoins?: true; comp?: string };
    replprim: { prim: 'box' | 'cylinder'; axis?: string };
  }
}

feature('mergefaces', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const merged = attempt(() => mergeFaces(body.shape));
  if (!merged) throw new Error('Could not merge the faces of this body');
  if (facesOf(merged).length >= facesOf(body.shape).length)
    warn('Nothing to merge: no neighbouring faces on this body share a surface');
  body.shape = merged;
});

feature('remove', (f, bodies, _sketches, ctx) => {
  const body = f.comp && !f.body ? undefined : findBody(bodies, f.body);
  if (body) {
    bodies.splice(bodies.indexOf(body), 1);
    if (f.unjoins && body.comp) dropEmptied(body.comp, bodies, ctx);
  } else if (isTakenIn(f.body))
    warn('The body to remove is not there, so nothing was removed — it may have become part of another one');
  if (f.comp) deleteEmptied(f.comp, bodies, ctx);
});

// ---------- a box or a cylinder in its place

const AXES: Record<string, Vec3> = { x: [1, 0, 0], y: [0, 1, 0], z: [0, 0, 1] };

feature('replprim', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const [min, max] = bounds(body.shape);
  body.shape =
    f.prim === 'cylinder' ? cylinderAround(body.shape, min, max, f.axis ?? 'auto') : boxBetween(min, max);
});

function cylinderAround(shape: KernelShape, min: Vec3, max: Vec3, axis: string): KernelShape {
  const sides = sub(max, min);
  const longest = sides.indexOf(Math.max(...sides));
  const along = AXES[axis] ?? Object.values(AXES)[longest];
  const centre = mid(min, max);
  const base = centre.map((v, k) => (along[k] ? min[k] : v)) as Vec3;
  const across = dist(min, max.map((v, k) => (along[k] ? min[k] : v)) as Vec3);
  return cylinder(farthest(shape, centre, along) || across / 2, dot(sides, along), base, along);
}

/** The distance of the outermost corner of the triangles from a line; 0 without triangles. */
function farthest(shape: KernelShape, o: Vec3, along: Vec3): number {
  const { pos } = attempt(() => trianglesOf(shape, undefined, 0.1)) ?? { pos: new Float64Array() };
  let far = 0;
  for (let i = 0; i < pos.length; i += 3)
    far = Math.max(far, len(cross(sub([pos[i], pos[i + 1], pos[i + 2]], o), along)));
  return far;
}

// ---------- side by side

feature('arrange', (f, bodies, _sketches, ctx) => {
  const gap = orNone(f.gap, 'gap');
  const width = atLeast(10, sizeOr(f.width, 250, 'width'), 'width');
  const picked = f.bodies?.length ? pickedBodies(bodies, f.bodies) : null;
  const chosen = bodies.filter(body => (picked ? picked.includes(body) : !body.fastener));
  const items = chosen.flatMap(body => {
    const box = attempt(() => bounds(body.shape));
    return box ? [{ body, min: box[0], size: sub(box[1], box[0]) }] : [];
  });
  // The deepest ones share the first rows, so that little room is lost behind the others.
  items.sort((a, b) => b.size[1] - a.size[1] || b.size[0] - a.size[0]);
  let [x, y, depth] = [0, 0, 0];
  for (const { body, min, size } of items) {
    if (x > 0 && x + size[0] > width) [x, y, depth] = [0, y + depth + gap, 0];
    const way = m4Move([x - min[0], y - min[1], f.floor === false ? 0 : -min[2]]);
    carry([body], way, { by: f.id }, bodies, ctx);
    x += size[0] + gap;
    depth = Math.max(depth, size[1]);
  }
});
