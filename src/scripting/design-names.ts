// How scripts name what the design holds: planes, axes, bodies, and the regions, edges and faces on them.
import { bodyCalled, bodyName } from '../app/document/names';
import type { AppState } from '../app/state';
import type { Vec3 } from '../base/vec';
import { isOriginPlane, ORIGIN_PLANES, offsetPlane, planeFromNormal } from '../engine/kernel';
import { bounds } from '../engine/kernel/occt';
import type { BodyRecord, PlaneFrame } from '../engine/kernel/types';
import { pointOnEnd } from './end-face';
import { idOf, plain } from './plain';
import { insteadOf } from './wording';

/** `ensure` brings the design up to date, for names of what an earlier call has made. */
export function references(A: AppState, ensure: () => void, say: (text: string) => void) {
  const told = new Set<unknown>();
  const datum = (type: 'plane' | 'axis', name: unknown) =>
    A.features.find(f => f.type === type && (f.id === name || f.name === name));
  const newest = () => A.result.bodies.at(-1);

  /** Where a sketch goes: the name of a plane, `top` or `bottom` of the newest body, or a record. */
  function planeArg(plane?: any, offset = 0): PlaneFrame {
    const frame = !plane || typeof plane === 'string' ? namedPlane(plane || 'XY') : givenPlane(plane);
    if (!offset) return plain(frame);
    // Beside the moved frame, a reference keeps the distance, so that both go with the plane.
    const { face: _, ...moved } = offsetPlane(frame, offset);
    return plain({ ...moved, offset: frame.ref ? offset : undefined });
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
      const end: PlaneFrame =
        K === 'TOP'
          ? { o: [0, 0, max[2]], x: [1, 0, 0], n: [0, 0, 1] }
          : { o: [0, 0, min[2]], x: [1, 0, 0], n: [0, 0, -1] };
      const p = pointOnEnd(body.shape, end);
      return p ? { ...end, face: { p } } : end;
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

  /** A plane as features store it: a name, a feature's id, or origin and normal. */
  function planeRef(plane: any): any {
    if (typeof plane === 'string') {
      const { ref, o, n, face } = planeName(plane)
        ? ({ ref: planeName(plane) } as PlaneFrame)
        : namedPlane(plane);
      return ref ?? plain({ o, n, face });
    }
    const { origin, normal } = plane ?? {};
    if (origin || normal) return { o: origin ?? [0, 0, 0], n: normal ?? [0, 0, 1] };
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
    const { direction, origin } = axis ?? {};
    return direction ? { o: origin ?? [0, 0, 0], d: direction } : 'z';
  }

  /** A body by name, key or position; the newest when none is named. */
  function bodyNow(body?: any): BodyRecord {
    const { bodies } = A.result;
    if (body === undefined || body === null) {
      if (!bodies.length) throw new Error('No body yet');
      return newest()!;
    }
    const isNumber = typeof body === 'number';
    const called = body.key ?? idOf(body);
    const found = isNumber ? bodies[body] : bodyCalled(called);
    if (found) {
      if (!isNumber) tellTwins(called, found);
      return found;
    }
    const instead = insteadOf(called, bodies.map(bodyName), 'bodies');
    throw new Error(`${isNumber ? `There is no body ${body}` : `Body not found: ${called}`}; ${instead}`);
  }

  /** Once for each name in a script. */
  function tellTwins(called: unknown, found: BodyRecord): void {
    const twins = A.result.bodies.filter(body => bodyName(body) === called);
    if (twins.length < 2 || told.has(called)) return;
    told.add(called);
    const keys = twins.map(({ key }) => `"${key}"`).join(', ');
    say(
      `${twins.length} bodies are called "${called}": "${found.key}" is meant. Say which by its key: ${keys}`,
    );
  }

  const bodyKey = (body?: any): string => bodyNow(body).key;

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
