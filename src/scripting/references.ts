// How scripts name what the design holds: planes, axes, bodies, and the regions, edges and faces on them.
import { bodyCalled, bodyName } from '../app/document/names';
import type { AppState } from '../app/state';
import type { Vec3 } from '../base/vec';
import { isOriginPlane, ORIGIN_PLANES, offsetPlane, planeFromNormal } from '../engine/kernel';
import { bounds } from '../engine/kernel/occt';
import type { BodyRecord, PlaneFrame } from '../engine/kernel/types';
import { idOf, plain } from './plain';

/** `ensure` brings the design up to date, for names of what an earlier call has made. */
export function references(A: AppState, ensure: () => void) {
  const datum = (type: 'plane' | 'axis', name: unknown) =>
    A.features.find(f => f.type === type && (f.id === name || f.name === name));
  const newest = () => A.result.bodies.at(-1);

  /** Where a sketch goes: the name of a plane, `top` or `bottom` of the newest body, or a record. */
  function planeArg(plane?: any, offset = 0): PlaneFrame {
    const frame = !plane || typeof plane === 'string' ? namedPlane(plane || 'XY') : givenPlane(plane);
    if (!offset) return plain(frame);
    // Beside the moved frame, a reference keeps the distance, so that both go with the plane.
    return plain({ ...offsetPlane(frame, offset), offset: frame.ref ? offset : undefined });
  }

  const givenPlane = ({ o, x, n, origin, normal }: any): PlaneFrame =>
    n ? { o, x, n } : planeFromNormal(origin ?? [0, 0, 0], normal ?? [0, 0, 1]);

  function namedPlane(name: string): PlaneFrame {
    const K = name.toUpperCase();
    if (K === 'TOP' || K === 'BOTTOM') {
      ensure();
      const body = newest();
      if (!body) throw new Error('No body yet — "top" means the top of the last body');
      const [min, max] = bounds(body.shape);
      return K === 'TOP'
        ? { o: [0, 0, max[2]], x: [1, 0, 0], n: [0, 0, 1] }
        : { o: [0, 0, min[2]], x: [1, 0, 0], n: [0, 0, -1] };
    }
    const feature = datum('plane', name);
    if (feature) ensure();
    const entry = feature
      ? Object.entries(A.result.planes).find(([id]) => id === feature.id)
      : Object.entries(A.result.planes).find(([id, plane]) => id === name || plane.name === name);
    if (entry) return { o: entry[1].o, x: entry[1].x, n: entry[1].n, ref: entry[0] };
    if (feature) throw new Error(`Plane ${name} has not been computed yet`);
    if (isOriginPlane(K)) return ORIGIN_PLANES[K];
    throw new Error(
      `Unknown plane ${name} (use XY, XZ, YZ, top, bottom, a construction plane name or {origin, normal})`,
    );
  }

  /** A plane as cuts and splits store it: a name, a feature's id, or origin and normal. */
  function planeRef(plane: any): any {
    if (typeof plane === 'string') {
      const ref = planeName(plane);
      if (!ref) throw new Error(`Unknown plane ${plane}`);
      return ref;
    }
    if (plane?.normal) return { o: plane.origin ?? [0, 0, 0], n: plane.normal };
    return plane?.n ? plane : 'XY';
  }

  /** An origin plane or the id of a plane feature; undefined when the text names neither. */
  function planeName(text: string): string | undefined {
    const K = text.toUpperCase();
    return isOriginPlane(K) ? K : datum('plane', text)?.id;
  }

  function axisArg(axis: any): any {
    if (typeof axis === 'string') {
      if (/^[xyz]$/i.test(axis)) return axis.toLowerCase();
      const feature = datum('axis', axis);
      if (!feature) throw new Error(`Unknown axis ${axis}`);
      return { ref: feature.id };
    }
    if (Array.isArray(axis) && axis.length === 2) return { a: axis[0], b: axis[1] };
    return axis?.direction ? { o: axis.origin ?? [0, 0, 0], d: axis.direction } : 'z';
  }

  /** A body by name, key or position; the newest when none is named. */
  function bodyKey(body?: any): string | null {
    const { bodies } = A.result;
    if (body === undefined || body === null) return newest()?.key ?? null;
    const called = body.key ?? idOf(body);
    // A feature that names a body which is not there yet fails by itself.
    if (typeof body !== 'number') return bodyCalled(called)?.key ?? called;
    if (bodies[body]) return bodies[body].key;
    const names = bodies.map(one => `"${bodyName(one)}"`).join(', ');
    throw new Error(`There is no body ${body}; the design has ${names || 'none'}`);
  }

  /** A body that is there; says so when there is none of that name. */
  function bodyNow(body?: any): BodyRecord {
    const key = bodyKey(body);
    const found = A.result.bodies.find(b => b.key === key);
    if (!found) throw new Error(key === null ? 'No body yet' : `Body not found: ${key}`);
    return found;
  }

  return { planeArg, planeRef, planeName, axisArg, bodyKey, bodyNow, newest };
}

/** Regions of a sketch, by number or by a point inside each. */
export function profArg(list: any): Record<string, any> {
  if (!list) return { profiles: null };
  if (list.length && typeof list[0] !== 'number') return { profiles: null, profilePts: list };
  return { profiles: list, profileV: 2 };
}

/** A named set of edges or faces, or a point on each. */
export const pickArg = (picks: any): any => (typeof picks === 'string' ? { select: picks } : picks);

/** One point, or several. */
export const pointList = (points: any): Vec3[] => (Array.isArray(points?.[0]) ? points : [points]);
