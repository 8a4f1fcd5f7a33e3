// Random solids of many kinds, and what becomes of them, worked out beside the kernel: a point lies in a result
// where it lies in the parts that it was made of.
import type { Dice } from '../../../../base/dice.test-kit';
import type { Vec2, Vec3 } from '../../../../base/vec';
import { primBox, primQuadball } from '../../../form/primitives';

/** Sizes and places on a grid: faces coincide, rounds are tangent, radii equal, and edges lie on edges. */
export function onGrid(d: Dice): Dice {
  // Picked once, so that all sizes and places drawn from these dice share one grid.
  const grid = d.pick([1, 2, 5]);
  return {
    ...d,
    // Only multiples of the grid within the limits are drawn, and `step` is then ignored. With
    // grid 5, 4 to 20 gives 5, 10, 15 or 20, while 0.8 to 2 holds no multiple and is drawn freely,
    // so the limits are kept either way.
    between(low, high, step) {
      const [first, last] = [Math.ceil(low / grid), Math.floor(high / grid)];
      return first > last ? d.between(low, high, step) : grid * d.whole(first, last);
    },
  };
}

const rect = (w: number, d: number) => ({ t: 'rect', a: [-w / 2, -d / 2], b: [w / 2, d / 2] });
const circle = (r: number, c: Vec2 = [0, 0]) => ({ t: 'circle', c, r });

/** Records of which the last makes one body, whose key is `id`. */
export function randomPart(id: string, d: Dice, kind = d.pick(KINDS)): object[] {
  // The methods are taken off the dice, so they have to work without `this`; dice from `onGrid`
  // bring their own `between` along.
  const { between, next, pick, whole } = d;
  const [x, y, z] = [between(-12, 12), between(-12, 12), between(-8, 8)];
  const at: Vec3 = [x, y, z];
  const dir = pick<Vec3>([[0, 0, 1], [0, 0, 1], [1, 0, 0], [0, 1, 0], [1, 2, 2]]); // biome-ignore format: directions
  const sketch = (n: number, height: number, ...entities: object[]) => ({
    id: `${id}s${n}`,
    type: 'sketch',
    plane: { o: [x, y, z + height], x: [1, 0, 0], n: [0, 0, 1] },
    constraints: [],
    entities: entities.map((e, i) => ({ id: `${id}s${n}${i}`, ...e })),
  });
  // The body goes by this record's id, so later records of the same part need an id with a letter
  // added.
  const made = (type: string, fields: object) => ({ id, type, op: 'new', ...fields });
  // A function, so that each level of a loft draws its own outline and a rectangle may go over
  // into a circle.
  const drawn = (): object =>
    next() < 0.5 ? rect(between(4, 20), between(4, 20)) : circle(between(2, 10), [between(-3, 3), 0]);
  switch (kind) {
    case 'box':
      return [made('box', { w: between(4, 30), d: between(4, 30), h: between(2, 20), at, dir })];
    case 'cylinder':
      return [made('cylinder', { radius: between(1, 12), height: between(2, 30), at, dir })];
    case 'ball':
      return [made('sphere', { radius: between(2, 12), at })];
    case 'ring':
      return [made('torus', { R: between(7, 14), r: between(1, 5), at, dir })];
    case 'extrude': {
      // Half of the extrusions have straight sides; the others lean one way or the other.
      const [s, taper] = [sketch(0, 0, drawn()), pick([0, 0, 3, -5])];
      return [s, made('extrude', { sketch: `${id}s0`, distance: between(2, 20), taper })];
    }
    case 'text': {
      // These letters bring holes, as in O and 8, and pieces that stand apart, as the dot of the
      // i.
      const text = { t: 'text', text: pick(['HO', 'ki8', 'Aé%']), p: [-6, -3], h: between(5, 12) };
      return [sketch(0, 0, text), made('extrude', { sketch: `${id}s0`, distance: between(1, 8) })];
    }
    case 'loft': {
      // The levels lie 8 apart, and the index goes into each sketch's id, by which the loft finds
      // them in order.
      const levels = Array.from({ length: whole(2, 3) }, (_, i) => sketch(i, 8 * i, drawn()));
      const ruled = next() < 0.3;
      return [...levels, made('loft', { sketches: levels.map(s => s.id), ruled, byCorners: true })];
    }
    case 'bottle': {
      // Three circles of separate radii at fixed heights; the shell then hollows the loft from its
      // top face.
      const levels = [0, 12, 20].map((h, i) => sketch(i, h, circle(between(5, 10))));
      const loft = made('loft', { sketches: levels.map(s => s.id) });
      return [...levels, loft, { id: `${id}h`, type: 'shell', thickness: between(0.8, 2), faces: { select: 'top' } }];
    }
    case 'coil':
      // The pitch of 5 stays above the largest section of 3.
      return [made('coil', { at, radius: between(6, 12), pitch: 5, height: 12, section: between(1, 3) })];
    case 'form':
      return [made('form', { cage: next() < 0.5 ? primBox(20, 16, between(8, 18), 2, 2, 2, at) : primQuadball(between(10, 24), 2, at) })];
    case 'copper': {
      // All points lie within the board of 30 by 20. Each track starts where the last one ended,
      // so 3 to 8 points give 2 to 7 tracks that hang together but may cross.
      const points = Array.from({ length: whole(3, 8) }, (): Vec2 => [between(0, 30), between(0, 20)]);
      const top = points.slice(1).map((b, i) => ({ a: points[i], b, w: between(0.5, 3) }));
      return [{ id, type: 'pcb3d', data: { outline: [[0, 0], [30, 0], [30, 20], [0, 20]], copper: { top } } }];
    }
    case 'thread': {
      // No `dir` is given, because the point that picks the face below counts on an upright shaft:
      // 5 out from the axis and halfway up its 20.
      const shaft = made('cylinder', { radius: 5, height: 20, at });
      return [shaft, { id: `${id}t`, type: 'thread', modeled: true, pitch: 1.5, face: { o: [x, y + 5, z + 10] }, length: between(4, 15) }];
    }
    case 'cup': {
      // The upright edges are rounded before the shell is made, so the hollow is worked out from a
      // body that is already round. Wall and radius are drawn apart, and the wall may be thicker
      // than the round.
      const size = between(1, 3);
      return [
        made('box', { w: between(12, 30), d: between(12, 30), h: between(8, 20), at }),
        { id: `${id}r`, type: 'fillet', body: id, radius: size, edges: { select: 'vertical' } },
        { id: `${id}h`, type: 'shell', thickness: between(0.5, 3), faces: { select: 'top' } },
      ];
    }
    default:
      // Reached only if a caller passes a kind that the switch does not know.
      throw new Error(kind);
  }
} // biome-ignore format: a table

export const KINDS = ['box', 'box', 'cylinder', 'cylinder', 'ball', 'ring', 'extrude', 'text', 'loft', 'bottle', 'coil', 'form', 'copper', 'thread', 'cup']; // biome-ignore format: a list
