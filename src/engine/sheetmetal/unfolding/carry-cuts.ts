// Takes the material that a feature removed from a sheet out of the same sheet with its bends lying
// otherwise. Drilling again would not do: a hole through a flat flange would go on through the wall
// across from it, and one across a bend would not wrap round it.
import { add, dot, scale, type Vec3 } from '../../../base/vec';
import { attempt, bboxOverlap, common, cut, isValid, moved, solidsOf, volOf } from '../../kernel/occt';
import type { BodyRecord, KernelShape } from '../../kernel/types';
import { bendSolid, localBox, OVER } from '../bend-solids';
import { rangeAlong, rimPoints } from '../extent';
import { frameAt, type Hinge, hingesIn, motionAt, motionBetween, placeOf } from '../fold-maps';
import { type Removed, volumeOfAll } from './removed';
import type { BendRecord } from '../types';
import { sayUnlike } from './unlike';
import { type Tools, zoneTools } from './zone-tools';

const NOT_CARRIED = 'The cut cannot be made in the sheet with its bends lying otherwise';

export function carryCuts(removed: Removed, bodies: BodyRecord[], hinges: Hinge[]): void {
  for (const body of bodies) {
    const solids = removed.get(body.key);
    if (solids) body.shape = cutLikewise(body.shape, solids, hingesIn(hinges, body.key));
  }
}

/** A sheet without what was removed from the same sheet with its bends lying otherwise. */
export function cutLikewise(sheet: KernelShape, removed: readonly KernelShape[], hinges: Hinge[]) {
  const tools = removed.map(solid => toolsFor(solid, hinges));
  const wanted = tools.reduce((sum, { volume }) => sum + volume, 0);
  const rest = cutSoundly(
    sheet,
    tools.flatMap(tool => tool.solids),
  );
  const loss = volOf(sheet) - volOf(rest);
  if (!(loss > 0.2 * wanted && loss < 5 * wanted)) throw new Error(NOT_CARRIED);
  sayUnlike(loss, wanted);
  return rest;
}

/** Where tools share faces, one boolean with all of them may leave an open skin. */
function cutSoundly(shape: KernelShape, tools: KernelShape[]): KernelShape {
  if (!tools.length) return shape;
  const rest = attempt(() => cut(shape, tools));
  return rest && isValid(rest) ? rest : tools.reduce((left, tool) => cut(left, [tool]), shape);
}

/** The widest part of a bend that one tool is made for. */
const SECTOR = Math.PI / 2 + 1e-6;
const zones = new WeakMap<Hinge, { hinge: Hinge; solid: KernelShape }[]>();

function sectorsOf(hinge: Hinge) {
  let found = zones.get(hinge);
  if (found) return found;
  const count = Math.ceil(hinge.from.theta / SECTOR);
  found = Array.from({ length: count }, (_, i) => {
    const sector = (bend: BendRecord): BendRecord => {
      const [theta, BA] = [bend.theta / count, bend.BA / count];
      return { ...bend, ...frameAt(bend, i * theta), xc: bend.xc + i * BA, theta, BA };
    };
    const from = sector(hinge.from);
    return { hinge: { from, to: sector(hinge.to) }, solid: bendSolid(from, 0) };
  });
  zones.set(hinge, found);
  return found;
}

function toolsFor(removed: KernelShape, hinges: Hinge[]): Tools {
  const near = hinges.flatMap(sectorsOf).filter(({ solid }) => bboxOverlap(solid, removed, -1e-4));
  const pieces = near.flatMap(({ hinge, solid }) =>
    solidsOf(common(removed, [solid])).map(piece => ({ piece, hinge })),
  );
  const sectors = near.map(({ solid }) => solid);
  const inLegs = pieces.length ? solidsOf(cut(removed, sectors)) : [removed];
  const found = volumeOfAll([...pieces.map(({ piece }) => piece), ...inLegs]);
  if (Math.abs(found - volOf(removed)) > 0.01 * volOf(removed)) throw new Error(NOT_CARRIED);
  const inZones = pieces.map(({ piece, hinge }) => zoneTools(piece, hinge));
  const motion = (piece: KernelShape) => motionAt(placeOf(middleOf(piece), hinges));
  return {
    solids: [...inZones.flatMap(({ solids }) => solids), ...inLegs.map(piece => moved(piece, motion(piece)))],
    volume: inZones.reduce((sum, { volume }) => sum + volume, volumeOfAll(inLegs)),
  };
}

/**
 * A tool that cuts straight through a wall, led round the bends behind the wall, the nearest first, where it reaches so
 * far. Beside the wall it cuts nothing: another part of the folded sheet may lie there.
 */
export function ledRound(tool: KernelShape, [bend, ...before]: BendRecord[]): readonly KernelShape[] {
  if (!bend) return [tool];
  const to = { ...bend, a: bend.a - OVER, b: bend.b + OVER };
  const from = { ...to, ...frameAt(bend, bend.theta), flat: true };
  const { xc, a, b, origin, w, u } = from;
  const [start, end] = [xc + bend.BA, xc + bend.BA + bend.leg + OVER];
  const reach = (d: Vec3) => rangeAlong(tool, d).map(v => v - dot(origin, d));
  const [[x0, x1], [s0, s1]] = [reach(w), reach(u)];
  const NEAR = 1e-3;
  if (x0 > start - NEAR && x1 < end + NEAR && s0 > a - NEAR && s1 < b + NEAR) return [tool];
  const shared = (solid: KernelShape) => solidsOf(common(tool, [solid]));
  const onWall = x1 > start ? shared(localBox(from, start, end, a, b)) : [];
  const inZone = x0 < start ? shared(bendSolid(from, 0)) : [];
  const behind = x0 < xc ? shared(localBox(from, x0 - 1, xc, s0 - 1, s1 + 1)) : [];
  return [
    ...onWall,
    ...inZone.flatMap(piece => toolsFor(piece, [{ from, to }]).solids),
    ...behind.flatMap(piece => ledRound(moved(piece, motionBetween(from, to)), before)),
  ];
}

function middleOf(piece: KernelShape): Vec3 {
  const points = rimPoints(piece);
  return scale(points.reduce(add), 1 / points.length);
}
