// A wire, a cable or a conduit along a sketch curve or through points.
import type { Vec3 } from '../../../base/vec';
import { conduitFill, filletedSpine, type RouteInfo, type RouteKind, routeSpec } from '../../routing';
import { atLeast, sizeOr } from '../evaluation';
import { arcThrough, lengthOf, line, wireOf } from '../occt';
import { chainPoints, chainWire, pickChain } from '../profiles';
import type { BuiltSketch, FeatureOf, KernelShape } from '../types';
import { roundPipe } from './sketched/coil';
import { feature } from './registry';
import { sketchOf, withHoles } from './sketched/sketch-based';

declare module '../types' {
  interface FeatureFields {
    route: RouteKind & { path?: string; pathEntity?: string | null; pts?: Vec3[]; bend?: number };
  }
}

const STRAIGHT = ['line', 'rect', 'polygon'];

type Way = Pick<RouteInfo, 'length' | 'minBend'> & { wire: KernelShape };

function through(points: Vec3[], radius: number): Way {
  const { pieces, length, minBend } = filletedSpine(points, radius);
  return { wire: wireOf(pieces.map(([a, b, c]) => (c ? arcThrough(a, b, c) : line(a, b)))), length, minBend };
}

function wayOf(f: FeatureOf<'route'>, sketches: Record<string, BuiltSketch>, radius: number): Way {
  if (f.pts && f.pts.length >= 2) return through(f.pts, radius);
  const sketch = sketchOf(sketches, f.path, 'Pick the curve the route runs along');
  const chain = pickChain(sketch, f.pathEntity);
  const drawn = sketch.feature.entities.filter(entity => chain.ids.includes(entity.id));
  if (drawn.every(entity => STRAIGHT.includes(entity.t))) {
    const corners = chainPoints(sketch, chain);
    return through(chain.closed ? [...corners, corners[0]] : corners, radius);
  }
  const wire = chainWire(sketch, chain);
  return { wire, length: lengthOf(wire), minBend: null };
}

feature('route', (f, bodies, sketches) => {
  const kind = f.kind || 'wire';
  const width = kind === 'cable' ? atLeast(0.5, sizeOr(f.od, 10, 'cable diameter'), 'cable diameter') : f.od;
  const { od, id, label, bend: standard } = routeSpec({ ...f, od: width });
  const bend = Number(f.bend) > 0 ? Number(f.bend) : standard;
  const { wire, length, minBend } = wayOf(f, sketches, bend);
  // The inner side of such a bend would run through itself.
  if (minBend !== null && minBend <= od / 2)
    throw new Error(
      `A bend of R${minBend.toFixed(1)} is too tight for ${label} — give it longer legs or a larger radius`,
    );
  const shape = withHoles(roundPipe(od, wire), id ? [() => roundPipe(id, wire)] : []);
  const wires = f.wires ?? (f.wireNo ? [{ wire: String(f.wireNo), awg: f.size }] : []);
  const fill = kind === 'conduit' ? conduitFill(f) : null;
  const name = [f.label || label, f.wireNo].filter(Boolean).join(' ');
  bodies.push({
    key: f.id,
    name,
    shape,
    route: { kind, label, length, minBend, bend, od, wires, fill, feature: f.id },
  });
});
