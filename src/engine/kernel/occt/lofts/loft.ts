// Shapes through wires that lie one behind the other.
import type { BRepOffsetAPI_ThruSections } from 'replicad-opencascadejs';
import {
  add,
  angleAbout,
  cross,
  dot,
  len,
  m4I,
  m4Move,
  m4Mul,
  m4Rot,
  type Mat4,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { faceIn, moved, reversed } from '../build';
import { evenlyCut, inPartners } from './loft-rings';
import { withPlainFaces } from '../boolean';
import { attempt, KernelFailure, oc, orElse, scoped } from '../runtime';
import { edgesOf, faceCentre, planeOfFace, unpack, wiresOfFace, wrap } from '../shape';
import { runsThroughItself } from '../check';

export interface LoftOptions {
  ruled?: boolean;
  /** Give the sheet through the wires instead of the solid inside. */
  sheet?: boolean;
  /** The edges of the wires belong together in their order. Else this is found out, which takes time. */
  matched?: boolean;
  /** Cut closed round sections where the others have their corners, not where the round ones happen to begin. */
  byCorners?: boolean;
}

/** A smooth (or ruled) shape through closed wires, in their order. */
export function loft(sections: readonly KernelShape[], options: LoftOptions = {}): KernelShape {
  const made = (wires: readonly KernelShape[], matched: boolean) =>
    through(wires, { ...options, matched }, builder => unpack(wrap(builder.Shape())));
  if (options.matched) return made(sections, true);
  const ways = waysThrough(sections, options).map(wires => () => {
    const found = wires();
    if (!found) throw new KernelFailure('the corners of these sections do not fit together');
    return made(found, found !== sections);
  });
  if (options.sheet) return orElse(ways[0], ways[1]);
  let failure: unknown;
  for (const way of ways)
    try {
      const solid = withPlainFaces(way());
      if (!runsThroughItself(solid)) return solid;
    } catch (error) {
      failure = error;
    }
  throw failure ?? new Error(CROSSED);
}

/** The sections as they may be matched: by the kernel, or else by the corners that they show from their middles. */
function waysThrough(
  sections: readonly KernelShape[],
  { byCorners }: LoftOptions,
): (() => readonly KernelShape[] | undefined)[] {
  const even = byCorners && attempt(() => evenlyCut(sections));
  if (even) return [() => even, () => sections];
  const matched = attempt(() => matchedAroundCorners(sections));
  const partners = () => inPartners(sections);
  if (!matched) return [() => sections, partners];
  // A pair may be given corners that the one before it lacks. Through unlike sections the kernel crashes.
  const areAlike = new Set(matched.map(wire => edgesOf(wire).length)).size === 1;
  return areAlike ? [() => matched, partners] : [partners, () => sections];
}

const CROSSED =
  'The loft would run through itself — move its profiles apart, or turn them less towards each other';

const through = <T>(
  sections: readonly KernelShape[],
  { ruled = false, sheet = false, matched = false }: LoftOptions,
  read: (builder: BRepOffsetAPI_ThruSections) => T,
): T =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_ThruSections(!sheet, ruled, 1e-6));
    builder.CheckCompatibility(!matched);
    for (const wire of sections) builder.AddWire(wire.wrapped);
    builder.Build(keep(new k.Message_ProgressRange()));
    if (!builder.IsDone()) throw new KernelFailure('no surface through these sections');
    return read(builder);
  });

/**
 * Where the way turns by a right angle or more, the kernel joins corners that lie across from each
 * other, and gives a solid without volume. It matches them well between parallel planes. So each
 * section is laid beside the one before, matched there, and taken back.
 */
function matchedAroundCorners(sections: readonly KernelShape[]): KernelShape[] | undefined {
  const counts = new Set(sections.map(wire => edgesOf(wire).length));
  if (counts.size > 1 || counts.has(1)) return undefined; // these it matches by another rule, which holds
  const flats = sections.map(wire => faceIn(wire));
  const normals = flats.map(flat => planeOfFace(flat).n);
  if (normals.every(n => isParallel(n, normals[0]))) return undefined;
  const planes = normals.map((n, i) => ({ o: faceCentre(flats[i]), n }));
  const matched: KernelShape[] = [];
  for (let i = 1; i < sections.length; i++) {
    const { there, back } = besideFirst(planes[i - 1], planes[i]);
    const pair = [matched[i - 1] ?? sections[0], moved(sections[i], there)];
    const [first, last] = through(pair, { ruled: true }, builder =>
      [builder.FirstShape(), builder.LastShape()].map(end => wiresOfFace(wrap(end)).outer),
    );
    if (i === 1) matched.push(reversed(first)); // both ends look out of the solid
    matched.push(moved(last, back));
  }
  return matched;
}

interface Plane {
  o: Vec3;
  n: Vec3;
}
const isParallel = (a: Vec3, b: Vec3): boolean => len(cross(a, b)) < 1e-6;

/** Turns the second plane about the line where the two meet until it lies just above the first. */
function besideFirst(a: Plane, b: Plane): { there: Mat4; back: Mat4 } {
  if (isParallel(a.n, b.n)) return { there: m4I(), back: m4I() };
  const hinge = norm(cross(a.n, b.n));
  const along = cross(hinge, a.n);
  const foot = add(a.o, scale(along, dot(sub(b.o, a.o), b.n) / dot(along, b.n)));
  const [toA, toB] = [a.o, b.o].map(o => cross(hinge, sub(o, foot)));
  const angle = angleAbout(hinge, toB, toA);
  return {
    there: m4Mul(m4Move(a.n), m4Rot(angle, foot, hinge)),
    back: m4Mul(m4Rot(-angle, foot, hinge), m4Move(scale(a.n, -1))),
  };
}
