// Fillet and chamfer: edges rounded or cut off.
import { toRadians } from '../../../../../base/numbers';
import type { Vec3 } from '../../../../../base/vec';
import { sizeOr, warn, warnLost } from '../../../evaluation';
import { notThere } from '../../../missing';
import {
  APART,
  attempt,
  chamfered,
  type Edged,
  edgesOf,
  facesByEdge,
  filleted,
  isSmooth,
  normalAt,
  orElse,
  patienceFor,
  partsOf,
  SMOOTH,
  TookTooLong,
  turnAt,
  Unfit,
  withPatience,
} from '../../../occt';
import { edgeMid, edgePredicate, edgeTargets, isOnSeam, missing, pickEdges } from '../../../picks';
import { kernelText } from '../../../regenerate/failure';
import type { BodyRecord, FeatureOf, KernelShape, Picked } from '../../../types';
import { describeFeature, feature } from '../../registry';
import { finestChamfer } from './finest-chamfer';
import {
  groupAtFault,
  inWords,
  refuseFolded,
  refuseHardCorners,
  refuseTips,
  tryInnerFirst,
} from './hard-corners';
import { endsAtCorner } from './just-fits';
import { toldOf } from './lost-engraving';
import { wholeAtEnds } from './whole-at-ends';

declare module '../../../types' {
  interface FeatureFields {
    fillet: { edges: Picked; radius: number };
    chamfer: { edges: Picked; distance: number; distance2?: number; angle?: number; flip?: boolean };
  }
}

describeFeature('fillet', { numbers: ['radius'], wholeFaces: true });
feature('fillet', (f, bodies) => {
  const radius = sizeOf(f.radius);
  onEdges(f, bodies, (shape, edges) =>
    withRoom(f.type, shape, edges, radius, (some, r) => {
      const made = filleted(shape, some, r);
      refuseFolded(shape, some, r, made.shape);
      return made;
    }),
  );
});

describeFeature('chamfer', { numbers: ['distance'], wholeFaces: true });
feature('chamfer', (f, bodies) => {
  const distance = sizeOf(f.distance);
  const other = otherDistance(f, distance);
  const equal = (shape: KernelShape, edges: KernelShape[], least: number) => {
    const make = (some: KernelShape[], d: number) =>
      chamfered(
        shape,
        some.map(edge => ({ edge, distance: d })),
      );
    return withRoom(f.type, shape, edges, distance, make, least);
  };
  onEdges(f, bodies, (shape, chosen, sidesOf) => {
    const edges = clearOfFillets(chosen, shape, sidesOf);
    const least = finestChamfer(edges, sidesOf);
    if (Math.min(distance, other ?? distance) < least)
      throw new Error(
        `So fine a chamfer cannot be cut along these edges — make it ${Math.ceil(1000 * least) / 1000} mm or more`,
      );
    if (other === null) return equal(shape, edges, least);
    const uneven = edges.map(edge => {
      return { edge, distance, other, face: firstFace(sidesOf(edge), edge, !!f.flip) };
    });
    return orElse(
      () => chamfered(shape, uneven),
      () => {
        const beveled = equal(shape, edges, least);
        warn('These distances do not fit — the chamfer is cut with the first one on both sides');
        return beveled;
      },
    );
  });
});

function sizeOf(given: unknown): number {
  const size = Number(given);
  if (!(size > 0)) throw new Error('Size must be more than 0');
  return size;
}

type SidesOf = (edge: KernelShape) => readonly KernelShape[];

/** Changes the chosen edges of each body that has some. */
function onEdges(
  f: FeatureOf<'fillet' | 'chamfer'>,
  bodies: BodyRecord[],
  change: (shape: KernelShape, edges: KernelShape[], sidesOf: SidesOf) => Edged,
): void {
  const targets = edgeTargets(bodies, f.edges, f.body);
  if (!targets.length) throw notThere(f.body, 'No body');
  const changed = (shape: KernelShape, edges: KernelShape[]) =>
    toldOf(change(shape, edges, edge => facesByEdge(shape).get(edge) ?? []));
  let count = 0;
  let lost = 0;
  let closing = 0;
  let smooth = 0;
  const byRule = !Array.isArray(f.edges);
  for (const { b, sel } of targets) {
    const faces = facesByEdge(b.shape);
    const sidesOf = (edge: KernelShape) => faces.get(edge) ?? [];
    const points: readonly unknown[] | null = Array.isArray(sel) ? sel : null;
    const picked = points && pickEdges(points, b.shape, true);
    if (picked) lost += points.length - picked.count;
    if (picked) closing += points.filter(p => isOnSeam(b.shape, p as Vec3)).length;
    const chosen = edgesOf(b.shape)
      .filter(picked?.has ?? edgePredicate(sel, b.shape))
      .filter(edge => sidesOf(edge).length > 1);
    const edges = chosen.filter(edge => !isSmooth(edge, sidesOf(edge)));
    if (picked || !edges.length) smooth += chosen.length - edges.length;
    if (edges.length)
      b.shape = orElse(
        () => changed(b.shape, edges),
        failure => {
          const whole = attempt(() => wholeAtEnds(b.shape, edges));
          if (!whole) throw failure;
          return changed(whole.shape, whole.edges);
        },
      );
    count += edges.length;
  }
  const leftOut = [
    closing && 'The line at which a round face closes is no edge — pick one of its rims instead',
    smooth && 'Edges between faces that run smoothly into each other have no corner to round or cut off',
  ].filter(text => typeof text === 'string');
  if (!count)
    throw new Error(
      leftOut[0] ??
        (byRule
          ? 'No edge fits the rule — choose another one, or pick the edges'
          : 'The picked edges are no longer there — edit this feature and pick them again'),
    );
  for (const text of leftOut) warn(text);
  if (lost > closing) warnLost(missing(lost - closing, 'edges'));
}

/**
 * Where the fillets of two edges meet in a mitre, its line begins as a corner and fades out. A chamfer that runs
 * into one fails in the kernel, and several of them keep it busy for ever. The seams of a loft may fade out too, but have
 * no smooth line on either side.
 */
function clearOfFillets(edges: KernelShape[], shape: KernelShape, sidesOf: SidesOf): KernelShape[] {
  const ends = new Set(edges.flatMap(edge => partsOf(edge, 'vertex')));
  const fading = edgesOf(shape).filter(edge => {
    if (!partsOf(edge, 'vertex').some(corner => ends.has(corner))) return false;
    const sides = sidesOf(edge);
    return sides.length > 1 && !isSmooth(edge, sides) && [0, 1].some(t => turnAt(edge, t, sides) > SMOOTH);
  });
  if (!fading.length) return edges;
  const smooth = edgesOf(shape).filter(edge => sidesOf(edge).length > 1 && isSmooth(edge, sidesOf(edge)));
  const isMitre = (corner: KernelShape) =>
    smooth.filter(edge => partsOf(edge, 'vertex').includes(corner)).length > 1;
  const corners = new Set(fading.flatMap(edge => partsOf(edge, 'vertex')).filter(isMitre));
  const clear = edges.filter(edge => !partsOf(edge, 'vertex').some(corner => corners.has(corner)));
  const count = edges.length - clear.length;
  if (!clear.length) throw new Error(`These edges run into the end of a fillet — ${EARLIER}`);
  if (count) warn(`${count} of the edges run into the end of a fillet and are left out — ${EARLIER}`);
  return clear;
}
const EARLIER = 'drag the timeline marker in front of that fillet, and make the chamfer there';

const ENDLESS = 'No end is in sight with all these edges at once — try a smaller size, or take fewer of them';

/** What may be proposed in place of a size that does not fit. Few, as each attempt may also crash the kernel. */
const SHARES: [number, string][] = [
  [0.5, 'half'],
  [0.25, 'a quarter'],
];
/** For each of them half a second: a proposal is not worth a longer wait. */
const HELP = 50_000;

/** A small size that people still use: at tiny ones the kernel may look for corners for ever. */
const smallBeside = (size: number): number => Math.min(size / 10, Math.max(size / 100, 0.1));

type Make = (size: number) => Edged;

/** A size that fills a face to its very end fails in the kernel; a hair less does not. */
const HAIR_LESS = 1 - 2e-6;
/** Of the face that is filled, a strip this wide stays, in millimetres: in a thinner one later joins lose their way. */
const STRIP = 2e-4;

/** `least` is the smallest size that may be tried. */
function withRoom(
  type: string,
  shape: KernelShape,
  edges: KernelShape[],
  size: number,
  makeSome: (edges: KernelShape[], size: number) => Edged,
  least = 0,
): Edged {
  refuseTips(type, shape, edges);
  refuseHardCorners(type, shape, edges, group => makeSome(group, size * HAIR_LESS));
  // The kernel may also crash there, also over a few of the edges, and over a smaller size that is tried for a proposal.
  const makeClear = (some: KernelShape[], size: number) => {
    if (type === 'fillet') tryInnerFirst(shape, some, inner => makeSome(inner, size));
    return makeSome(some, endsAtCorner(type, shape, some, size) ? size * HAIR_LESS : size);
  };
  const make = (size: number) => makeClear(edges, size);
  return orElse(
    () => make(size),
    failure => {
      // Neither these, nor all further attempts together, get more patience than the first.
      const patience = patienceFor(shape, edges.length);
      const isFitting = (group: KernelShape[]) => !!attempt(() => makeClear(group, size));
      const atFault = attempt(() => withPatience(patience, () => groupAtFault(edges, failure, isFitting)));
      const makePart = atFault && ((size: number) => makeClear(atFault, size));
      return withPatience(patience, () => otherwise(failure, type, size, make, makePart ?? make, least));
    },
  );
}

/** What a few edges at fault, `makePart`, tell in a moment is not asked of hundreds. */
function otherwise(
  failure: unknown,
  type: string,
  size: number,
  make: Make,
  makePart: Make,
  least: number,
): Edged {
  const endless = failure instanceof TookTooLong;
  const tells = (size: number) => makePart === make || !!attempt(() => makePart(size));
  const made = !endless && tells(size * HAIR_LESS) && attempt(() => make(size * HAIR_LESS));
  if (made) return attempt(() => make(Math.max(size - STRIP, 0.99 * size))) ?? made;
  if ((failure as Error).message === APART) throw failure;
  // Where a small size fails as well, a smaller one is no help.
  if (!endless)
    orElse(
      () => makePart(Math.max(smallBeside(size), least)),
      reason => {
        throw new Error(reason instanceof TookTooLong ? ENDLESS : apart(reason));
      },
    );
  const fits = ([share]: [number, string]) =>
    size * share > least &&
    attempt(() => withPatience(HELP, () => tells(size * share) && make(size * share)));
  const [, share] = SHARES.find(fits) ?? [];
  if (share) throw new Error(`${kernelText(type)}, such as ${share} of it`);
  throw endless ? new Error(ENDLESS) : failure;
}

const apart = (reason: unknown): string =>
  reason instanceof Unfit ? APART.replace('at a corner', `around ${inWords(reason.near)}`) : APART;

/** Null for a chamfer with one distance. */
function otherDistance(f: FeatureOf<'chamfer'>, distance: number): number | null {
  if (f.angle != null) {
    const angle = Number(f.angle);
    const degrees = Number.isNaN(angle) ? sizeOr(f.angle, 45, 'angle') : angle;
    if (!(degrees > 0 && degrees < 90)) throw new Error('The angle must be between 0 and 90 degrees');
    return distance * Math.tan(toRadians(degrees));
  }
  return f.distance2 === undefined ? null : sizeOf(sizeOr(f.distance2, distance, 'second distance'));
}

/** Of the faces at an edge, the one on which the first distance is measured: it looks up more. */
function firstFace(faces: readonly KernelShape[], edge: KernelShape, flip: boolean): KernelShape {
  const up = faces.map(face => ({ face, n: normalAt(face, edgeMid(edge)) }));
  up.sort((a, b) => upwards(b.n, a.n));
  return up[flip ? up.length - 1 : 0].face;
}

/** Where both look up alike, the second and first coordinates tell them apart in every rebuild. */
function upwards(a: Vec3, b: Vec3): number {
  for (const i of [2, 1, 0]) if (Math.abs(a[i] - b[i]) > 1e-6) return a[i] - b[i];
  return 0;
}
