// What lists, scripts and dialogs tell of a body.
import type { Vec3 } from '../../../base/vec';
import { edgeMap, triangleCount } from '../../meshops';
import { area, bounds, edgesOf, facesOf, volOf, withShapeInHand } from '../occt';
import type { BodyInfo, BodyRecord, KernelShape } from '../types';

type Measured = Omit<BodyInfo, 'key' | 'name'>;
const measured = new WeakMap<KernelShape, Measured>();

/** Box, volume, area and counts of a body, rounded to 0.001. Each shape is measured once. */
export function bodyInfo(body: BodyRecord): BodyInfo {
  let m = measured.get(body.shape);
  if (!m) measured.set(body.shape, (m = withShapeInHand(body.shape, () => measure(body))));
  return { key: body.key, name: body.name, ...m, min: [...m.min], max: [...m.max], size: [...m.size] };
}

export function bodyInfoFresh(body: BodyRecord): BodyInfo {
  measured.delete(body.shape);
  return bodyInfo(body);
}

function measure({ shape, surface }: BodyRecord): Measured {
  const [min, max] = bounds(shape);
  const mesh = shape.faceted?.mesh;
  return {
    min: min.map(round) as Vec3,
    max: max.map(round) as Vec3,
    size: max.map((v, i) => round(v - min[i])) as Vec3,
    // The kernel gives an open surface some volume or other.
    volume_mm3: surface ? 0 : round(volOf(shape) || 0),
    area_mm2: round(orZero(() => area(shape))),
    faces: mesh ? triangleCount(mesh) : facesOf(shape).length,
    edges: mesh ? edgeMap(mesh.idx).count : edgesOf(shape).length,
  };
}

const round = (v: number): number => Math.round(v * 1000) / 1000 + 0;

function orZero(value: () => number): number {
  try {
    return value();
  } catch {
    return 0;
  }
}
