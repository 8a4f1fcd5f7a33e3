// Labels that point at a face, and not at an edge: they go with the face.
import { add, dot, scale, squareTo, type Vec2, type Vec3 } from '../../../base/vec';
import { sub } from '../../../base/vec2';
import { toModel, toView, type ViewFrame } from '../../hlr';
import { normalAt } from '../../kernel/occt';
import { facesNear, frameOnFace, surfacePoint } from '../../kernel/picks';
import type { ViewBody } from '../lines/engine';
import { heightOver } from '../picking';
import { verticesOf } from '../sheet';
import type { FaceSpot } from '../types';

/** How far the triangles of a curved face may lie beside it. */
const BESIDE = 0.3;

/** The spot of the model that is seen at a point of the view. */
export function spotUnder(bodies: ViewBody[], frame: ViewFrame, p: Vec2): FaceSpot | undefined {
  const over = bodies.map(body => {
    const vertices = verticesOf(body);
    const seen = vertices.map(q => toView(frame, q));
    const heights = vertices.map(q => dot(q, frame.dir));
    return { body, height: heightOver(p, body.meshData.triangles, seen, heights) };
  });
  const { body, height } = over.reduce((best, one) => (one.height > best.height ? one : best), {
    body: bodies[0],
    height: -Infinity,
  });
  if (!body?.shape || height === -Infinity) return undefined;
  const flat = toModel(frame, p);
  const there = add(flat, scale(frame.dir, height - dot(flat, frame.dir)));
  for (const gap of [1e-3, BESIDE])
    for (const face of facesNear(body.shape, there, gap)) {
      const o = surfacePoint(face, there);
      const found = frameOnFace(body.shape, frameAt(o, normalAt(face, o)));
      if (found?.on) return { body: body.key, p: o, on: found.on, off: sub(p, toView(frame, o)) };
    }
  return undefined;
}

const frameAt = (o: Vec3, n: Vec3) => ({ o, n, x: squareTo(n) });

/** Where it is now; null when its face is gone, or no longer reaches so far. */
export function spotNow(bodies: ViewBody[], { body: key, p, on }: FaceSpot): Omit<FaceSpot, 'off'> | null {
  const whole = bodies.find(body => body.key === key)?.cutFrom ?? key;
  const isOwn = (body: ViewBody) => body.key === key || (body.cutFrom ?? body.key) === whole;
  // A mesh has no names by which it could be told from others.
  const groups = [bodies.filter(isOwn), on.w ? bodies.filter(body => !isOwn(body)) : []];
  for (const group of groups) {
    const near = group.filter(({ shape }) => shape);
    near.sort((a, b) => Number(b.key === key) - Number(a.key === key));
    const [own, ...others] = near.map(({ shape }) => shape!);
    const now = own && frameOnFace(own, frameAt(p, on.d), on, others);
    if (now?.on && !now.isBeside)
      return { body: near.find(({ shape }) => shape === now.shape)!.key, p: now.o, on: now.on };
  }
  return null;
}
