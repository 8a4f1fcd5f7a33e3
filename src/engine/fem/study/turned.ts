// A study as it is along the part's own axes, and its results as they are in the model.
import { dot, type Vec3 } from '../../../base/vec';
import { type Axes, ownAxes, seenAlong, wayBack } from '../mesh/axes';
import { heldAxes, loadWay, movesOf, type StudyInput } from './prepare';
import type { Solved } from './types';

/** The axes of the model that a support which holds some of them needs. */
function neededAxes({ constraints }: StudyInput): Set<number> {
  const held = constraints.map(heldAxes).filter(axes => axes.length < 3);
  return new Set(held.flatMap(axes => (axes.length === 1 ? axes : [0, 1, 2].filter(q => !axes.includes(q)))));
}

/** Null for a part that stands straight, and where the model's own axes are needed. */
export function axesFor(input: StudyInput): Axes | null {
  const needed = [...neededAxes(input)];
  // A part falls along an axis of the model.
  if (needed.length > 1 || input.type === 'event') return null;
  const pushes = input.loads.flatMap(load => (load.dirMode === 'vector' ? [loadWay(load)] : []));
  return ownAxes(input.bodies, needed[0] ?? null, pushes);
}

export function turnedStudy(input: StudyInput, axes: Axes): StudyInput {
  const seen = (way: Vec3) => axes.map(axis => dot(axis, way)) as Vec3;
  return {
    ...input,
    axes,
    bodies: input.bodies.map(body => ({ ...body, pos: seenAlong(body.pos, axes) })),
    constraints: input.constraints.map(constraint => {
      const [dx, dy, dz] = seen(movesOf(constraint));
      return { ...constraint, dx, dy, dz, tris: seenAlong(constraint.tris, axes) };
    }),
    loads: input.loads.map(load => {
      const [vx, vy, vz] = seen(loadWay(load));
      return { ...load, vx, vy, vz, tris: seenAlong(load.tris, axes) };
    }),
  };
}

const PLACES = [[0, 3, 5], [3, 1, 4], [5, 4, 2]]; // biome-ignore format: where six components stand in a matrix

/** Six components a point. `shear` is what those off the diagonal count: half for strains. */
function turnedTensors(axes: Axes, all: Float64Array, shear = 1): Float64Array {
  const out = new Float64Array(all.length);
  for (let from = 0; from < all.length; from += 6)
    for (let i = 0; i < 3; i++)
      for (let j = i; j < 3; j++) {
        let sum = 0;
        for (let a = 0; a < 3; a++)
          for (let b = 0; b < 3; b++)
            sum += axes[i][a] * axes[j][b] * all[from + PLACES[a][b]] * (a === b ? 1 : shear);
        out[from + PLACES[i][j]] = i === j ? sum : sum / shear;
      }
  return out;
}

export function inModel(solved: Solved, axes: Axes): Solved {
  const back = wayBack(axes);
  const { mesh, u, sNode, strain, reaction, reactionsPer, modes, buckling } = solved;
  const { finer } = mesh;
  const turned = (all: Float64Array) => seenAlong(all, back);
  return {
    ...solved,
    mesh: {
      ...mesh,
      axes,
      nodes: turned(mesh.nodes),
      ...(finer && { finer: { ...finer, points: turned(finer.points) } }),
    },
    ...(u && { u: turned(u) }),
    ...(sNode && { sNode: turnedTensors(back, sNode) }),
    ...(strain && { strain: { ...strain, eNode: turnedTensors(back, strain.eNode, 0.5) } }),
    ...(reaction && { reaction: { ...reaction, R: turned(reaction.R) } }),
    ...(reactionsPer && {
      reactionsPer: reactionsPer.map(one => {
        const [fx, fy, fz] = back.map(axis => dot(axis, [one.fx, one.fy, one.fz]));
        return { ...one, fx, fy, fz };
      }),
    }),
    ...(modes && { modes: modes.map(mode => ({ ...mode, u: turned(mode.u) })) }),
    ...(buckling && { buckling: { ...buckling, mode: turned(buckling.mode) } }),
  };
}
