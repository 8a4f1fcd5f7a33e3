// For tests: random vessels, vases, housings and handles to hollow out.
import type { Dice } from '../../../../base/dice.test-kit';
import type { Vec2, Vec3 } from '../../../../base/vec';
import { facesOf, isFlatFace, planeOfFace, surfaceKey } from '../../occt';
import type { KernelShape } from '../../types';
import type { Wall } from '../judges/walls.test-kit';
import { bottle, ellipse, type Form, level, outline, pathOf, sketch, swept } from './vessels.test-kit';

export interface Vessel {
  kind: string;
  records: object[];
}

function lofted(d: Dice): Vessel {
  const { name, records } = bottle(d);
  return { kind: name.replace(/ of \d/, ''), records };
}

/** A profile turned about the z axis: corners are left sharp, rounded, or the side is one smooth curve. */
function turned(d: Dice): Vessel {
  const kind = d.pick(['vase', 'bottle', 'grooved']);
  const r = d.between(15, 40);
  const h = d.between(1.5, 4) * r;
  const side: Vec2[] =
    kind === 'vase'
      ? [0, 0.2, 0.45, 0.7, 0.85, 1].map((t): Vec2 => [r * d.between(0.55, 1), t * h])
      : kind === 'bottle'
        ? [[r, 0], [r, 0.6 * h], [d.between(0.3, 0.6) * r, d.between(0.68, 0.8) * h], [0, h]] // biome-ignore format: points
        : [[0.8 * r, 0], [0.8 * r, 3], [0.7 * r, 5], [r, 0.3 * h], [r, 0.5 * h], [r - 1.5, 0.5 * h], [r - 1.5, 0.5 * h + 4], [r, 0.5 * h + 4], [r, h]]; // biome-ignore format: points
  if (kind === 'bottle') side[3][0] = side[2][0];
  const top = side.at(-1)!;
  const chain: Vec2[] = [[0, h], [0, 0], side[0]];
  const lines = (pts: Vec2[]) => pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));
  const wall = kind === 'vase' ? [{ t: 'spline', pts: side }] : lines(side);
  const entities = [...lines(chain), ...wall, { t: 'line', a: top, b: [0, h] }];
  const records: object[] = [
    sketch('p', { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] }, entities),
    { id: 'base', type: 'revolve', sketch: 'p', axis: 'z' },
  ];
  if (d.next() < 0.5)
    records.push({ id: 'r', type: 'fillet', radius: d.between(1, 4), edges: { select: 'bottom' } });
  if (kind === 'bottle' && d.next() < 0.6) {
    const edges = side.slice(1, 3).map(([x, z]) => [-x, 0, z]);
    records.push({ id: 'q', type: 'fillet', radius: d.between(2, 0.25 * r), edges });
  }
  return { kind: `turned ${kind}`, records };
}

function housing(d: Dice): Vessel {
  const [w, e, h] = [d.between(40, 100), d.between(30, 80), d.between(15, 50)];
  const radius = d.between(2, 0.3 * Math.min(w, e, 2 * h));
  const records: object[] = [
    { id: 'base', type: 'box', w, d: e, h },
    { id: 'r', type: 'fillet', radius, edges: { select: 'vertical' } },
  ];
  if (d.next() < 0.7)
    records.push({
      id: 'u',
      type: 'fillet',
      radius: d.between(0.5, 0.9 * radius),
      edges: { select: 'bottom' },
    });
  const kinds = [];
  if (d.next() < 0.6) {
    kinds.push('boss');
    const at = [0.5 * w, d.between(-0.2, 0.2) * e, 0.5 * h];
    records.push({ id: 'b', type: 'cylinder', op: 'join', radius: d.between(3, 0.3 * h), height: d.between(8, 15), at: [at[0] - 3, at[1], at[2]], dir: [1, 0, 0] }); // biome-ignore format: one line
  }
  if (d.next() < 0.5) {
    kinds.push('rib');
    records.push({ id: 'i', type: 'box', op: 'join', w: d.between(4, 10), d: d.between(4, 10), h: h * d.between(0.4, 1), at: [d.between(-0.25, 0.25) * w, -0.5 * e, 0] }); // biome-ignore format: one line
  }
  return { kind: `housing ${kinds.join(' and ')}`, records };
}

function handle(d: Dice): Vessel {
  const form = d.pick<Form>(['round', 'oval', 'rect', 'rounded']);
  const [w, e] = [d.between(5, 14), d.between(5, 14)];
  const reach = Math.max(w, e);
  const bend = (): [number, number] => {
    const turn = d.between(20, 100);
    return [(d.between(1.3, 4) * reach * turn * Math.PI) / 180, d.next() < 0.5 ? turn : -turn];
  };
  const path = pathOf([0, 0], Math.PI / 2, [[d.between(5, 40), 0], bend(), [d.between(5, 40), 0]]);
  return {
    kind: `${form} handle`,
    records: swept('base', 'new', path, outline(form, w, e, 0.3 * Math.min(w, e))),
  };
}

/** Led up a straight line, and as wide as a rail says. */
function railed(d: Dice): Vessel {
  const form = d.pick<Form>(['round', 'oval', 'rounded']);
  const [w, e, h] = [d.between(12, 30), d.between(12, 30), d.between(30, 90)];
  const upright = { o: [0, 0, 0] as Vec3, x: [1, 0, 0] as Vec3, n: [0, -1, 0] as Vec3 };
  const pts = [0, 0.35, 0.7, 1].map(t => [w * (t ? d.between(0.7, 1.3) : 1), t * h]);
  return {
    kind: `railed ${form}`,
    records: [
      sketch('p', upright, [{ t: 'line', a: [0, 0], b: [0, h] }]),
      sketch('g', upright, [{ t: 'spline', pts }]),
      sketch('s', level(0), outline(form, w, e, 0.3 * Math.min(w, e)).entities),
      { id: 'base', type: 'sweep', sketch: 's', path: 'p', rail: 'g' },
    ],
  };
}

function prism(d: Dice): Vessel {
  const [count, r, share] = [d.whole(3, 10), d.between(15, 40), d.between(0.45, 0.8)];
  const isStar = d.next() < 0.6;
  const corner = (i: number): Vec2 => {
    const [a, size] = [(Math.PI * i) / count, isStar && i % 2 ? share * r : r];
    return [size * Math.cos(a), size * Math.sin(a)];
  };
  const pts = Array.from({ length: 2 * count }, (_, i) => corner(i)).filter((_, i) => isStar || i % 2);
  const entities = pts.map((a, i) => ({ t: 'line', a, b: pts[(i + 1) % pts.length] }));
  const records: object[] = [
    sketch('s', level(0), entities),
    { id: 'base', type: 'extrude', sketch: 's', distance: d.between(10, 60), taper: d.pick([0, 0, 4, -4]) },
  ];
  if (d.next() < 0.3)
    records.push({ id: 'r', type: 'fillet', radius: d.between(0.5, 2), edges: { select: 'bottom' } });
  return { kind: isStar ? 'star' : 'polygon', records };
}

/** Half of a boat: leaning sections one behind the other, open at the deck. */
function hull(d: Dice): Vessel {
  const [length, beam, depth] = [d.between(60, 120), d.between(14, 25), d.between(10, 20)];
  const shares = [d.between(0.5, 0.9), 1, d.between(0.7, 1), d.between(0.1, 0.5)];
  const sketches = shares.map((share, i) => {
    const [y, z] = [share * beam, depth * (0.6 + 0.4 * share)];
    const curve = { t: 'spline', pts: [[-y, 0], [-0.75 * y, -0.7 * z], [0, -z], [0.75 * y, -0.7 * z], [y, 0]] }; // biome-ignore format: points
    const plane = { o: [(i * length) / 3, 0, 0] as Vec3, x: [0, 1, 0] as Vec3, n: [1, 0, 0] as Vec3 };
    return sketch(`s${i}`, plane, [curve, { t: 'line', a: [y, 0], b: [-y, 0] }]);
  });
  const ruled = d.next() < 0.3;
  return {
    kind: ruled ? 'ruled hull' : 'hull',
    records: [
      ...sketches,
      { id: 'base', type: 'loft', ruled, byCorners: true, sketches: sketches.map(s => s.id) },
    ],
  };
}

/** A barrel or a can with a grip or a spout that goes out of its side. */
export function branched(d: Dice): Vessel {
  const [r, h] = [d.between(15, 30), d.between(60, 120)];
  const shares = [0, 0.5, 1].map(t => ({ t, rx: r * d.between(0.8, 1.1), ry: r * d.between(0.8, 1.1) }));
  const isCan = d.next() < 0.4;
  const side = shares.map(({ t, rx }) => [rx, t * h]);
  const can = [
    sketch('c', { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] }, [
      { t: 'line', a: [0, h], b: [0, 0] },
      { t: 'line', a: [0, 0], b: side[0] },
      { t: 'spline', pts: side },
      { t: 'line', a: side[2], b: [0, h] },
    ]),
    { id: 'base', type: 'revolve', sketch: 'c', axis: 'z' },
  ];
  const sections = shares.map(({ t, rx, ry }, i) => sketch(`s${i}`, level(t * h), ellipse(rx, ry).entities));
  const barrel = [
    ...sections,
    { id: 'base', type: 'loft', byCorners: true, sketches: sections.map(s => s.id) },
  ];
  const turn = d.between(15, 60) * d.pick([-1, 1]);
  const path = pathOf([0, h * d.between(0.4, 0.6)], d.between(-0.4, 0.4), [[1.5 * r, 0], [d.between(60, 100), turn]]); // biome-ignore format: one path
  const branch = swept('b', 'join', path, ellipse(r * d.between(0.3, 0.6), r * d.between(0.3, 0.6)));
  return { kind: isCan ? 'can with a spout' : 'barrel with a grip', records: [...(isCan ? can : barrel), ...branch] }; // biome-ignore format: a record
}

/** A round room with a ring around it, from which the outlet goes on: as wide as the ring, or less. */
export function pump(d: Dice): Vessel {
  const [radius, r] = [d.between(20, 50), d.between(4, 10)];
  const height = 2 * r * d.between(0.8, 1.4);
  const middle = height / 2;
  const isAsWide = d.next() < 0.4;
  const outlet = isAsWide ? r : r * d.between(0.5, 0.95);
  const records: object[] = [
    { id: 'base', type: 'cylinder', radius, height },
    { id: 'ring', type: 'torus', op: 'join', R: radius * d.pick([1, 1, 0.95, 1.05]), r, at: [0, 0, middle] },
    { id: 'out', type: 'cylinder', op: 'join', radius: outlet, height: radius * d.between(1.2, 2), at: [0, -radius, middle], dir: [1, 0, 0] },
  ]; // biome-ignore format: a table
  if (d.next() < 0.5)
    records.push({ id: 'in', type: 'cylinder', op: 'join', radius: 0.3 * radius, height: 12, at: [0, 0, height] }); // biome-ignore format: one line
  return { kind: `pump with a ${isAsWide ? 'wide' : 'narrow'} outlet`, records };
}

const KINDS = [lofted, lofted, lofted, lofted, turned, turned, housing, handle, railed, prism, hull];
export const randomVessel = (d: Dice): Vessel => d.pick(KINDS)(d);

export function randomWall(d: Dice, shape: KernelShape): Wall {
  const flat = facesOf(shape).filter(isFlatFace);
  const height = (face: KernelShape) => planeOfFace(face).o[2] * Math.sign(planeOfFace(face).n[2]);
  const [top] = flat.filter(face => planeOfFace(face).n[2] > 0.99).sort((a, b) => height(b) - height(a));
  const first = top ?? flat[0];
  const others = flat.filter(face => face !== first);
  // A plane may be in several pieces, which are mostly opened together.
  const open = first ? flat.filter(face => face === first || (surfaceKey(face) === surfaceKey(first) && d.next() < 0.8)) : []; // biome-ignore format: one list
  const share = d.next();
  if (others.length && share < 0.25) open.push(d.pick(others));
  if (share > 0.9) open.length = 0;
  return {
    thickness: d.between(0.6, 3),
    direction: d.pick(['inside', 'inside', 'inside', 'inside', 'outside', 'center']),
    open,
  };
}
