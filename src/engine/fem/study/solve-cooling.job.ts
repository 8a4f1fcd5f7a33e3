// Solves an Electronics Cooling study: each body is a part with its own material, heat and limit.
import { job } from '../../../base/job';
import { cross, len, sub, type Vec3 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import { cellVolume } from '../element';
import { type CoolingPart, type CoolingResult, solveCooling } from '../cooling';
import { type FittedMesh, fittedMesh } from '../mesh/fit';
import type { VoxelMesh } from '../mesh/voxelize';
import { grouped, insistOn, type StudyInput } from './prepare';
import { soldered } from './soldered';
import type { Solved } from './types';

export interface CooledBody extends CoolingPart {
  name: string;
  material: string;
  /** The highest temperature that it stands. */
  tmax: number | null;
  /** Steel stands in for its material, so that nothing can be said of its limit. */
  guessed?: boolean;
}

declare module './types' {
  interface Solved {
    cooling?: Pick<CoolingResult, 'hAvg' | 'power' | 'heatOut' | 'ambient' | 'settled' | 'area'> & {
      /** One that the mesh has lost has no temperature. */
      components: (CooledBody & { max: number | null; avg: number; over: boolean })[];
    };
  }
}

/** `parts` are in the order of the bodies. */
export type CoolingInput = Pick<StudyInput, 'bodies' | 'meshRes' | 'opts'> & { parts: CooledBody[] };

const CELLS = { coarse: 12_000, medium: 40_000, fine: 110_000 };

function surfaceOf({ pos, idx }: TriMesh): number {
  const corner = (at: number): Vec3 => [pos[3 * idx[at]], pos[3 * idx[at] + 1], pos[3 * idx[at] + 2]];
  let area = 0;
  for (let at = 0; at < idx.length; at += 3)
    area += len(cross(sub(corner(at + 1), corner(at)), sub(corner(at + 2), corner(at)))) / 2;
  return area;
}

/** Of the cell faces between two different bodies. */
function touchingArea({ cell, elemBody, nx, ny, nz, hx, hy, hz }: VoxelMesh): number {
  let element = 0;
  const owner = Int16Array.from(cell, filled => (filled ? elemBody![element++] : -1));
  const between = (a: number, b: number) => Number(owner[a] >= 0 && owner[b] >= 0 && owner[a] !== owner[b]);
  let area = 0;
  for (let k = 0, c = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0; i < nx; i++, c++) {
        if (i + 1 < nx) area += hy * hz * between(c, c + 1);
        if (j + 1 < ny) area += hx * hz * between(c, c + nx);
        if (k + 1 < nz) area += hx * hy * between(c, c + nx * ny);
      }
  return area;
}

function verdict(components: NonNullable<Solved['cooling']>['components']): string {
  const hot = components
    .filter(part => part.over)
    .map(({ name, max, tmax }) => `${name} ${max!.toFixed(0)} °C (limit ${tmax})`);
  if (hot.length) return ` · TOO HOT: ${hot.join(', ')}`;
  const isSure = components.some(part => part.tmax) && !components.some(part => part.guessed);
  return isSure ? ' · every part is within its limit' : '';
}

/** W/(m·°C), from which on a thin part matters by the heat that it carries along, and not by what it holds back. */
const CARRIES = 10;

/** The copper of a board is far thinner than its cells, which must not carry more heat than it does. */
function asThick(parts: CooledBody[], { mesh, volumes }: FittedMesh): CooledBody[] {
  const cells = parts.map(() => 0);
  for (const part of mesh.elemBody!) cells[part]++;
  return parts.map((part, i) => {
    const share = volumes[i] / (cells[i] * cellVolume(mesh));
    return part.k > CARRIES && share < 1 - ROUGH ? { ...part, k: share * part.k } : part;
  });
}

/** From this share on, a wrong thickness shows in the temperatures. */
const ROUGH = 0.25;
const MOST_NAMED = 4;

/** Where the mesh is not the assembly. */
function doubtsAbout({ misfits, bridged }: FittedMesh, names: string[], meshed: Set<number>): string[] {
  const doubt = (text: string, found: string[]) => {
    const more = found.length > MOST_NAMED ? ` and ${found.length - MOST_NAMED} more` : '';
    return found.length ? [`${text}: ${found.slice(0, MOST_NAMED).join(', ')}${more}`] : [];
  };
  return [
    ...doubt(
      'Left out for want of a cell',
      names.filter((_, i) => !meshed.has(i)),
    ),
    ...doubt(
      'Too thin for the cells, so the temperatures are rough',
      names.filter((_, i) => meshed.has(i) && misfits[i] > ROUGH),
    ),
    ...doubt(
      'The mesh closes a gap, so heat crosses it too easily',
      bridged.map(([a, b]) => `${names[a]} – ${names[b]}`),
    ),
  ];
}

export const solveCoolingStudy = job(
  'solve-cooling',
  ({ bodies: drawn, parts, meshRes, opts }: CoolingInput, progress): Solved => {
    const bodies = soldered(drawn);
    const fitted = fittedMesh(bodies, CELLS[meshRes]);
    const { mesh } = fitted;
    if (!mesh.nel) throw new Error('Meshing failed — the bodies are too thin for the mesh size');
    if (!parts.some(part => part.power > 0)) throw new Error('No heat source sits on a visible body');
    const meshed = new Set(mesh.elemBody);
    const remedy = meshRes === 'fine' ? 'hide what lies far from it' : 'use a finer mesh';
    // Its heat would be left out, and it would count as cool.
    const lost = parts.find((part, i) => (part.power || part.tmax) && !meshed.has(i));
    if (lost) throw new Error(`${lost.name} is a heat source but has no cell of the mesh — ${remedy}`);

    const counted = asThick(parts, fitted);
    const whole = bodies.reduce((sum, body) => sum + surfaceOf(body), 0);
    progress(0, `Solving the temperatures on ${grouped(mesh.nel)} elements`);
    const solved = solveCooling(mesh, counted, {
      ...{ ambient: opts.ambient, mode: opts.coolMode, speed: opts.airSpeed },
      ...{ radiation: opts.radiation, emissivity: opts.emissivity },
      trueArea: Math.max(0.3 * whole, whole - 2 * touchingArea(mesh)),
      progress: (pass, iteration) =>
        progress(1 - 0.7 ** (pass + 1), `Cooling pass ${pass + 1} · iteration ${iteration}`),
    });
    const { T, flux, minT, maxT, maxFlux, hAvg, power, heatOut, ambient, settled, area } = insistOn(
      solved,
      1e-6,
    );
    const components = parts.map((part, i) => {
      const { max, avg } = solved.parts[i];
      return { ...part, max: meshed.has(i) ? max : null, avg, over: part.tmax !== null && max > part.tmax };
    });
    const air = opts.coolMode === 'forced' ? `fan ${opts.airSpeed} m/s` : 'still air';
    return {
      ...{ mesh, T, flux, minT, maxT, maxFlux, field: 'temp', comp: 'total', scale: 'none' },
      mat: { name: `${air} at ${ambient} °C` },
      cooling: { components, hAvg, power, heatOut, ambient, settled, area },
      label: `${minT.toFixed(0)}–${maxT.toFixed(0)} °C`,
      warnings: doubtsAbout(
        { ...fitted, misfits: fitted.misfits.map((share, i) => (counted[i] === parts[i] ? share : 0)) },
        parts.map(({ name }) => name),
        meshed,
      ).map(text => `${text} — ${remedy}`),
      failed: components.some(part => part.over),
      message: `Solved in {s} s · hottest ${maxT.toFixed(1)} °C · ${power.toFixed(2)} W leaving through ${(area / 100).toFixed(0)} cm² of surface${verdict(components)}`,
    };
  },
);
