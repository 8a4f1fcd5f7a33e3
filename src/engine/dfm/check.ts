// A shop's rules of thumb for each way of making a part. Millimetres and degrees; Z is up on the machine.
import { toDegrees, toRadians } from '../../base/numbers';
import { dist, dot, sub, type Vec3 } from '../../base/vec';
import {
  area,
  attempt,
  axisOfFace,
  bounds,
  faceCentre,
  facesOf,
  hashOf,
  isFlatFace,
  normalAt,
  surfaceType,
} from '../kernel/occt';
import type { BodyRecord, KernelShape } from '../kernel/types';
import { insideCorners } from './corners';
import { cylindersOf, holes } from './holes';
import { DRILLS, type Process } from './tables';

export interface DfmIssue {
  level: 'error' | 'warn' | 'info';
  text: string;
  /** The ids of the faces that it is about. */
  faces: number[];
}

/**
 * An option that is left out takes these values, but one passed explicitly as undefined replaces
 * its default, because the two objects are spread over each other.
 */
const DEFAULTS = { toolRadius: 1.5, bed: [256, 256, 256] as Vec3, overhang: 45, thickness: 2, draft: 1 };
type Options = typeof DEFAULTS;
type Body = Pick<BodyRecord, 'shape' | 'sm'>;
type Check = (body: Body, options: Options) => Generator<DfmIssue>;

/**
 * A mesh body throws, whatever the process. An unknown process, or a shape whose bounds can't be
 * had, gives an empty list, which therefore doesn't prove that the part passed. The checks are
 * generators, so spreading one here is what runs it.
 */
export function checkBody(body: Body, process: string, options: Partial<Options> = {}): DfmIssue[] {
  if (body.shape.faceted) throw new Error('a mesh body has no faces to judge — use Convert Mesh first');
  if (!Object.hasOwn(CHECKS, process) || !attempt(() => bounds(body.shape))) return [];
  return [...CHECKS[process as Process](body, { ...DEFAULTS, ...options })];
}

const warn = (text: string, faces: number[] = []): DfmIssue => ({ level: 'warn', text, faces });
const info = (text: string, faces: number[] = []): DfmIssue => ({ level: 'info', text, faces });

const PLAIN = ['PLANE', 'CYLINDRE', 'CONE', 'TORUS'];

function* machining({ shape }: Body, { toolRadius }: Options) {
  // The direction of an edge may point up or down, hence the absolute value. For a unit vector,
  // 0.98 allows about 11° from vertical. Edges of 0.5 mm or less are passed over.
  const sharp = insideCorners(shape).filter(corner => Math.abs(corner.dir[2]) > 0.98 && corner.len > 0.5);
  if (sharp.length) {
    const [corners, them] = sharp.length > 1 ? ['corners', 'them'] : ['corner', 'it'];
    const tallest = Math.max(...sharp.map(corner => corner.len)).toFixed(1);
    yield warn(
      `${sharp.length} sharp inside ${corners} (up to ${tallest} mm tall): a round end mill can't cut ${them} square — add fillets of at least R${toolRadius} or dog-bone reliefs`,
      [...new Set(sharp.flatMap(corner => corner.faces))],
    );
  }
  for (const { dia, depth, upright, faces } of holes(shape)) {
    const size = `Ø${dia.toFixed(2)}`;
    // Exactly ten diameters is still accepted: Ø5 may be 50 mm deep, and 51 mm is reported.
    if (depth > 10 * dia)
      yield warn(
        `Deep hole ${size} × ${depth.toFixed(1)} mm (${(depth / dia).toFixed(0)}× its diameter): needs peck drilling or a gun drill; keep holes under 10× diameter`,
        faces,
      );
    // Between two equally near sizes the earlier one in the table stays, as only a strictly
    // smaller difference replaces it.
    const drill = DRILLS.reduce((best, other) =>
      Math.abs(other - dia) < Math.abs(best - dia) ? other : best,
    );
    if (Math.abs(drill - dia) > 0.02 && dia < 30)
      yield info(
        `Hole ${size} mm isn't a standard drill size — it needs boring or a reamer (nearest drill Ø${drill.toFixed(2)})`,
        faces,
      );
    if (!upright)
      yield info(`Hole ${size} mm is drilled from the side: an extra setup on a 3-axis mill`, faces);
  }
  // The first such face is enough, so a part gets this remark once and it points at that face
  // alone.
  const free = facesOf(shape).find(face => !PLAIN.includes(surfaceType(face)));
  if (free) yield info('Free-form surface: needs 3D toolpaths (slower, ball end mill)', [hashOf(free)]);
}

/** The faces with their centres, and their normals nearest to those. */
const centred = (faces: readonly KernelShape[]) =>
  faces.flatMap(face => {
    // A face whose centre or normal can't be worked out is dropped, so one bad face doesn't stop
    // the check.
    const centre = attempt(() => faceCentre(face));
    const n = centre && attempt(() => normalAt(face, centre));
    return centre && n ? [{ face, centre, n }] : [];
  });

function* printing({ shape }: Body, { bed, overhang }: Options): Generator<DfmIssue> {
  const [min, max] = bounds(shape);
  const size = sub(max, min);
  // Extents are compared axis by axis as the part lies: 300 × 100 on a 200 × 300 plate is an
  // error, though a quarter turn would fit it.
  if (size.some((extent, i) => extent > bed[i] + 1e-4)) {
    const text = `The part (${size.map(v => v.toFixed(0)).join(' × ')} mm) is bigger than the ${bed.join(' × ')} mm build plate — split it or turn it`;
    yield { level: 'error', text, faces: [] };
  }
  // A chamfer of just the limit is there to be printed.
  const steepest = -Math.sin(toRadians(overhang)) - 1e-6;
  // With a limit of 45° the normal's Z must be below about -0.707: -0.75 counts, a 45° chamfer
  // doesn't. Faces centred within 0.2 mm of the lowest point are taken to rest on the plate.
  const hanging = centred(facesOf(shape)).filter(
    ({ centre, n }) => n[2] < steepest && centre[2] > min[2] + 0.2,
  );
  if (hanging.length) {
    // A face without a measurable area adds zero here but is still counted and listed.
    const total = hanging.reduce((sum, { face }) => sum + (attempt(() => area(face)) ?? 0), 0);
    yield warn(
      `${hanging.length} overhanging ${hanging.length > 1 ? 'faces' : 'face'} (${total.toFixed(0)} mm²) steeper than ${overhang}° from upright: needs supports, or turn the part so they face up`,
      hanging.map(({ face }) => hashOf(face)),
    );
  }
  for (const { dia, upright, faces } of holes(shape))
    if (dia < 2)
      yield warn(
        `Hole Ø${dia.toFixed(2)} mm is too small to print cleanly (keep holes ≥ 2 mm, drill out smaller ones)`,
        faces,
      );
    else if (!upright && dia > 8)
      yield info(
        `Sideways hole Ø${dia.toFixed(1)} mm: its top sags — a teardrop shape prints without supports`,
        faces,
      );
  // This is the smallest extent of the whole part, not a wall measured inside it: a 20 × 20 × 0.6
  // plate is reported.
  const least = Math.min(...size);
  if (least < 0.8 - 1e-6)
    yield warn(
      `Something is only ${least.toFixed(2)} mm thick — under two 0.4 mm nozzle widths it won't print`,
    );
}

function* sheet({ shape, sm }: Body, { thickness }: Options) {
  // A thickness of 0 counts as not given, hence || and not ??.
  const t = sm?.t || thickness || 2;
  const bores = holes(shape);
  // Hole walls are cylinders too; left among the rounds, one hole crossing another could pass for
  // a bend.
  const walls = new Set(bores.flatMap(({ faces }) => faces));
  const rounds = cylindersOf(shape)
    .filter(face => !walls.has(hashOf(face)))
    .map(face => ({
      id: hashOf(face),
      along: axisOfFace(face)!.d,
      centre: attempt(() => faceCentre(face)),
    }));
  for (const { dia, at, dir, faces } of bores) {
    const size = `Ø${dia.toFixed(2)}`;
    if (dia < t)
      yield warn(
        `Hole ${size} mm is smaller than the ${t} mm sheet: it can't be punched (laser cut, or make it ≥ ${t} mm)`,
        faces,
      );
    // A rounded corner runs along the hole, a bend across it.
    const bend = rounds
      .filter(({ along }) => Math.abs(dot(along, dir)) < 0.9)
      .map(({ id, centre }) => ({ id, away: centre ? dist(centre, at) : 0 }))
      .find(({ away }) => away > 1e-6 && away < 2.5 * t + dia / 2);
    // Example for a 2 mm sheet and a Ø6 hole: the limit between centres is 2.5 × 2 + 3 = 8, so a
    // bend 7 mm away is reported as 4.0 mm from the hole's edge, with 5.0 required. A bend without
    // a centre got distance 0 and was filtered out.
    if (bend)
      yield warn(
        `Hole ${size} mm is ${(bend.away - dia / 2).toFixed(1)} mm from a bend: keep at least ${(2.5 * t).toFixed(1)} mm (2.5 × thickness) or it will stretch`,
        [...faces, bend.id],
      );
  }
  if (!sm)
    yield info('This body was not made with the Sheet Metal tools, so bends and thickness are guesses');
}

function* molding({ shape }: Body, { draft }: Options) {
  const planar = facesOf(shape).filter(isFlatFace);
  // The arcsine of the normal's Z is the wall's lean from vertical: 0.01 is about 0.57° and fails
  // a 1° draft. The sign is dropped, so walls leaning either way are judged alike.
  const steep = planar.filter(face => {
    const up = Math.abs(normalAt(face)[2]);
    return up < 0.999 && toDegrees(Math.asin(up)) < draft - 1e-6;
  });
  if (steep.length)
    yield warn(
      `${steep.length} ${steep.length > 1 ? 'side walls have' : 'side wall has'} less than ${draft}° draft: the part will drag in the mould — add draft (Modify › Draft)`,
      steep.map(hashOf),
    );
  // Only the first corner is reported, however many there are.
  const [corner] = insideCorners(shape);
  if (corner)
    yield info(
      'Sharp inside corner: round it (≥ half the wall thickness) to stop stress and help the plastic flow',
      corner.faces,
    );
}

/**
 * The Record type makes the compiler demand a check for every Process.
 */
const CHECKS: Record<Process, Check> = { machining, printing, sheet, molding };
