// Parts that make heat, standing in still or blown air. The film coefficient follows the temperature of the
// surface, so conduction is solved again until both agree. Z is up.
import { clamp } from '../../base/numbers';
import { eachOuterFace } from './mesh/sample';
import { countsOf, stepsOf, type VoxelMesh } from './mesh/voxelize';
import { largest } from './solver/vectors';
import { solveThermal, type ThermalSolution } from './thermal';

/** W/(m·°C), m²/s, and the Prandtl number. */
export const AIR = { k: 0.0263, nu: 16e-6, Pr: 0.71 };
/** Stefan-Boltzmann, W/(m²·K⁴). */
export const SIGMA = 5.670374e-8;
const KELVIN = 273.15;
const MOST_PASSES = 12;
/** °C */
const SETTLED = 0.2;

export interface CoolingPart {
  /** W/(m·°C) */
  k: number;
  /** W */
  power: number;
}

export interface CoolingOptions {
  ambient?: number;
  /** "forced" for a fan. */
  mode?: string;
  /** m/s */
  speed?: number;
  radiation?: boolean;
  emissivity?: number;
  /** The real outer surface in mm²; that of the cells is too large wherever it slants. */
  trueArea?: number;
  progress?: (pass: number, iteration: number, residual: number) => unknown;
}

export interface CoolingResult extends ThermalSolution {
  parts: { max: number; min: number; avg: number }[];
  /** W/(m²·°C) */
  hAvg: number;
  power: number;
  /** What the surface gives off, as a check against `power`. */
  heatOut: number;
  settled: boolean;
  area: number;
  ambient: number;
}

interface OuterFace {
  nodes: number[];
  area: number;
  /** 1 looks up, -1 down, 0 sideways. */
  up: number;
}

/** The mesh's `elemBody` says which of the parts each element belongs to. */
export function solveCooling(
  mesh: VoxelMesh,
  parts: CoolingPart[],
  options: CoolingOptions = {},
): CoolingResult {
  const { ambient = 25, trueArea, progress } = options;
  const owners = mesh.elemBody ?? new Int16Array(mesh.nel);
  const kscale = Float64Array.from(owners, part => Math.max(0.01, parts[part].k));
  const Q = heatMade(mesh, owners, parts);
  const faces = outerFaces(mesh);
  const cellArea = faces.reduce((sum, face) => sum + face.area, 0);
  const correction = trueArea ? clamp(trueArea / cellArea, 0.5, 1.05) : 1;
  const film = filmLaw(mesh, ambient, options);
  const heatOf = ({ nodes }: OuterFace, T: Float64Array) => nodes.reduce((sum, node) => sum + T[node], 0) / 4;
  /** W/°C */
  const conductance = (face: OuterFace, T: Float64Array) =>
    1e-6 * film(heatOf(face, T), face.up) * face.area * correction;
  const linear = options.mode === 'forced' && options.radiation === false;

  let guess: Float64Array = new Float64Array(mesh.nnode).fill(ambient + 20);
  for (let pass = 0; ; pass++) {
    const diag = new Float64Array(mesh.nnode);
    for (const face of faces) {
      const quarter = conductance(face, guess) / 4;
      for (const node of face.nodes) diag[node] += quarter;
    }
    const solved = solveThermal(
      mesh,
      0.001,
      [],
      Q,
      { diag, rhs: diag.map(g => g * ambient) },
      {
        ...{ kscale, x0: guess, maxIter: 12_000, tol: 1e-9 },
        progress: (iteration, residual) => progress?.(pass, iteration, residual),
      },
    );
    const { T } = solved;
    const settled = linear || largest(guess.map((old, node) => Math.abs(T[node] - old))) < SETTLED;
    guess = pass ? guess.map((old, node) => (old + T[node]) / 2) : T;
    if (!settled && pass + 1 < MOST_PASSES) continue;
    const area = cellArea * correction;
    return {
      ...{ ...solved, settled, area, ambient, parts: partTemperatures(mesh, owners, parts, T, ambient) },
      hAvg: (1e6 * diag.reduce((sum, g) => sum + g, 0)) / area,
      power: parts.reduce((sum, part) => sum + part.power, 0),
      heatOut: faces.reduce((sum, face) => sum + conductance(face, T) * (heatOf(face, T) - ambient), 0),
    };
  }
}

function heatMade({ elems, nnode }: VoxelMesh, owners: Int16Array, parts: CoolingPart[]): Float64Array {
  const counts = parts.map(() => 0);
  for (const part of owners) counts[part]++;
  const Q = new Float64Array(nnode);
  for (let at = 0; at < elems.length; at++)
    Q[elems[at]] += parts[owners[at >> 3]].power / (8 * counts[owners[at >> 3]]);
  return Q;
}

function outerFaces(mesh: VoxelMesh): OuterFace[] {
  const [hx, hy, hz] = stepsOf(mesh);
  const faces: OuterFace[] = [];
  eachOuterFace(mesh, (nodes, [x, y, up]) =>
    faces.push({ nodes, up, area: x ? hy * hz : y ? hx * hz : hx * hy }),
  );
  return faces;
}

/** The film coefficient in W/(m²·°C), radiation included, of a face at some temperature. */
function filmLaw(
  mesh: VoxelMesh,
  ambient: number,
  { mode, speed, radiation, emissivity = 0.85 }: CoolingOptions,
) {
  const [x, y, height] = countsOf(mesh).map((count, axis) => Math.max(5, count * stepsOf(mesh)[axis]) / 1000);
  const fan = mode === 'forced' ? flatPlateFilm(Math.max(0.05, speed || 1), Math.max(x, y)) : 0;
  const emitted = radiation === false ? 0 : clamp(emissivity, 0, 1) * SIGMA;
  const air = ambient + KELVIN;
  return (surface: number, up: number): number => {
    const rise = Math.max(0.5, Math.abs(surface - ambient));
    // Warm air leaves a face that looks up, and is caught under one that looks down.
    const level = up > 0 === surface >= ambient ? 1.32 : 0.59;
    const still = up ? level * (rise / Math.min(x, y)) ** 0.25 : 1.42 * (rise / height) ** 0.25;
    const own = surface + KELVIN;
    return (fan || still) + emitted * (own ** 2 + air ** 2) * (own + air);
  };
}

/** Air along a plate: laminar, or turbulent behind a laminar start. */
function flatPlateFilm(speed: number, length: number): number {
  const Re = (speed * length) / AIR.nu;
  const Nu = (Re < 5e5 ? 0.664 * Math.sqrt(Re) : 0.037 * Re ** 0.8 - 871) * Math.cbrt(AIR.Pr);
  return Math.max(2, (Nu * AIR.k) / length);
}

function partTemperatures(
  { elems }: VoxelMesh,
  owners: Int16Array,
  parts: CoolingPart[],
  T: Float64Array,
  ambient: number,
) {
  const seen = parts.map(() => ({ max: -Infinity, min: Infinity, sum: 0, count: 0 }));
  for (let at = 0; at < elems.length; at++) {
    const [part, heat] = [seen[owners[at >> 3]], T[elems[at]]];
    part.max = Math.max(part.max, heat);
    part.min = Math.min(part.min, heat);
    part.sum += heat;
    part.count++;
  }
  return seen.map(({ max, min, sum, count }) =>
    count ? { max, min, avg: sum / count } : { max: ambient, min: ambient, avg: ambient },
  );
}
