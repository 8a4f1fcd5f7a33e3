// Filling a mould at an even rate, in mm, s, °C and MPa. It is an estimate: the front comes from fast marching,
// and pressure builds up along it as in a slit that narrows while its skin freezes.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { type Arrival, march } from '../mesh/march';
import { centreOf, eachFilledCell } from '../mesh/neighbours';
import { countsOf, stepsOf, type VoxelMesh } from '../mesh/voxelize';
import { largest } from '../solver/vectors';
import { nodalMeans } from '../stress';
import type { MouldingField } from '../study/types';
import type { Cavity } from './cavity';
import { defectsOf } from './defects';
import type { MouldingPlastic } from './plastics';

export interface MouldingOptions {
  /** 0 lets the wall and the length of the flow decide. */
  fillTime?: number;
  maxPressure?: number;
  /** The axis along which the mould opens. */
  pull?: number;
}

export interface MouldingFigures extends Pick<Cavity, 'tNom' | 'tMin' | 'tMax'> {
  material: MouldingPlastic;
  fillTime: number;
  flowLength: number;
  ltRatio: number;
  volume: number;
  /** g */
  shotWeight: number;
  pressure: number;
  maxPressure: number;
  /** N */
  clampForce: number;
  clampTonnes: number;
  projectedArea: number;
  coolTime: number;
  cycleTime: number;
  sinkMax: number;
  /** The number of cells on weld lines, and where those near the surface lie. */
  welds: number;
  weldPts: Vec3[];
  /** The latest first, each with its fill time. */
  traps: { t: number; p: Vec3 }[];
  gates: Vec3[];
  /** Cells that are not joined to a gate. */
  unfilled: number;
  /** The shares of the part that will not fill, and that barely will. */
  shortShot: number;
  hardToFill: number;
}

const MOST_TRAPS = 8;
/** mm/s */
const FASTEST = 5000;
const NEWTONS_A_TONNE = 9806.65;

/** Winitzki's closed form. */
function erfinv(x: number): number {
  const [a, l] = [0.147, Math.log(1 - x * x)];
  const t = 2 / (Math.PI * a) + l / 2;
  return Math.sign(x) * Math.sqrt(Math.sqrt(t * t - l / a) - t);
}

/** Each element fills when the volume before it has; those that the front reaches at once share a time. */
function fillTimes({ times, order }: Arrival, fillTime: number): Float64Array {
  const fill = new Float64Array(times.length - 1);
  for (let from = 0, to = 0; from < order.length; from = to) {
    while (to < order.length && times[order[to]] - times[order[from]] <= 1e-12) to++;
    for (let at = from; at < to; at++) fill[order[at]] = (fillTime * (from + to)) / (2 * order.length);
  }
  return fill;
}

function pressureDrop(
  { neighbours: { beside, steps, count }, thick }: Cavity,
  { melt, mold, noflow, alpha, eta0, tauS, n }: MouldingPlastic,
  { times, order }: Arrival,
  fill: Float64Array,
  fillTime: number,
) {
  const [pdrop, shear, frozen] = [0, 1, 2].map(() => new Float64Array(count));
  const freezing = erfinv(clamp((noflow - mold) / (melt - mold), 0.05, 0.95));
  for (const e of order) {
    let side = 0;
    for (let other = 1; other < 6; other++)
      if (times[beside[6 * e + other]] < times[beside[6 * e + side]]) side = other;
    const upstream = beside[6 * e + side];
    if (times[upstream] >= times[e]) continue;
    const step = steps[side >> 1];
    const velocity = Math.min(FASTEST, step / Math.max(1e-6, fill[e] - fill[upstream]));
    const skins = 4 * freezing * Math.sqrt((alpha * (fillTime - fill[e])) / 2);
    const gap = Math.max(thick[e] / 4, thick[e] - skins);
    frozen[e] = Math.min(1, skins / thick[e]);
    shear[e] = (6 * velocity) / gap;
    const viscosity = eta0 / (1 + ((eta0 * shear[e]) / tauS) ** (1 - n));
    pdrop[e] = pdrop[upstream] + (12e-6 * viscosity * velocity * step) / gap ** 2;
  }
  return { pdrop, shear, frozen };
}

function projectedArea(mesh: VoxelMesh, pull: number): number {
  const [u, w] = [(pull + 1) % 3, (pull + 2) % 3];
  const [counts, steps] = [countsOf(mesh), stepsOf(mesh)];
  const covered = new Uint8Array(counts[u] * counts[w]);
  eachFilledCell(mesh, (_, ...place) => (covered[place[w] * counts[u] + place[u]] = 1));
  return covered.reduce((sum, one) => sum + one, 0) * steps[u] * steps[w];
}

/** Until the middle of a slab is cool enough to eject. */
const coolingTime = (wall: number, { alpha, melt, mold, eject }: MouldingPlastic): number =>
  (wall ** 2 / (Math.PI ** 2 * alpha)) * Math.log(((4 / Math.PI) * (melt - mold)) / (eject - mold));

/** `sources` are the elements where the melt comes in. The fields have a value for each node. */
export function solveMolding(
  cavity: Cavity,
  material: MouldingPlastic,
  sources: number[],
  options: MouldingOptions = {},
): { figures: MouldingFigures; fields: Record<MouldingField, Float64Array> } {
  const { mesh, neighbours, volume, thick, depth, tNom, tMin, tMax } = cavity;
  const positive = (given = 0, usual: number) => (given > 0 ? given : usual);
  const arrival = march(neighbours, cavity.speed, sources);
  const { times, order } = arrival;
  const path = march(neighbours, null, sources);
  const flowLength = path.times[path.order.at(-1)!];
  const fillTime = positive(
    options.fillTime,
    clamp(0.045 * tNom * Math.sqrt(Math.max(flowLength, 10)), 0.3, 8),
  );
  const fill = fillTimes(arrival, fillTime);
  const { pdrop, shear, frozen } = pressureDrop(cavity, material, arrival, fill, fillTime);
  const [pressure, maxPressure] = [largest(pdrop), positive(options.maxPressure, 100)];
  const conf = pdrop.map((drop, e) => {
    if (times[e] === Infinity || drop > maxPressure || frozen[e] > 0.9) return 0;
    return drop > 0.7 * maxPressure || frozen[e] > 0.7 ? 0.5 : 1;
  });
  const shareAt = (level: number) => conf.filter(one => one === level).length / mesh.nel;
  const sink = thick.map(wall => (Math.max(0, wall - 1.25 * tNom) * material.shrink) / 200);
  const { welds, traps } = defectsOf(cavity, times, times[order.at(-1)!]);
  const weld = new Float64Array(mesh.nel);
  for (const e of welds) weld[e] = 1;

  const area = projectedArea(mesh, options.pull ?? 2);
  const clampForce = area * (pressure - pdrop.reduce((sum, drop) => sum + drop, 0) / order.length);
  const coolTime = coolingTime(tMax, material);
  const [at, nodal] = [(e: number) => centreOf(mesh, e), (values: Float64Array) => nodalMeans(mesh, values)];
  const cell = Math.max(...stepsOf(mesh));
  return {
    figures: {
      ...{ material, fillTime, flowLength, tNom, tMin, tMax, ltRatio: flowLength / tNom, volume },
      ...{
        pressure,
        maxPressure,
        clampForce,
        clampTonnes: clampForce / NEWTONS_A_TONNE,
        projectedArea: area,
      },
      ...{ coolTime, cycleTime: fillTime + 1.15 * coolTime + 4, shotWeight: (volume * material.rho) / 1000 },
      ...{ unfilled: mesh.nel - order.length, shortShot: shareAt(0), hardToFill: shareAt(0.5) },
      ...{ sinkMax: largest(sink), welds: welds.length, gates: sources.map(at) },
      weldPts: welds.filter(e => depth[e] <= cell).map(at),
      traps: traps.slice(0, MOST_TRAPS).map(e => ({ t: fill[e], p: at(e) })),
    },
    fields: {
      ...{
        fill: nodal(fill),
        pdrop: nodal(pdrop),
        thick: nodal(thick),
        sink: nodal(sink),
        conf: nodal(conf),
      },
      ...{ weld: nodal(weld), shear: nodal(shear), frozen: nodal(frozen.map(share => 100 * share)) },
    },
  };
}
