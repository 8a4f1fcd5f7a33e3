// Random circuit boards with traces and pads that lie in each other, which are stood on posts, drilled, cut, joined with
// their copper and sunk into a case. Each body holds the points that its sizes tell of.
import { beforeAll, expect, test } from 'vitest';
import { type Dice, dice } from '../../../../base/dice.test-kit';
import { toRadians } from '../../../../base/numbers';
import { segDist, type Vec2, type Vec3 } from '../../../../base/vec';
import { regenerate } from '../..';
import { trianglesOf } from '../../occt';
import { Skin } from '../../occt/membership';
import { loadKernel } from '../../occt/node';
import type { FeatureRecord } from '../../types';
import '../index';

/** `BOARDS=300 npm test -- random-boards` for a longer run, from the board `FIRST` on. */
const BOARDS = Number(process.env.BOARDS) || 6;
const FIRST = Number(process.env.FIRST) || 1;

beforeAll(loadKernel);

/** How deep a point lies in something, or a little less; negative outside. */
type Depth = (p: Vec3) => number;
const within =
  (list: Depth[]): Depth =>
  p =>
    Math.max(-9, ...list.map(depth => depth(p)));
const joined = (a: Depth, b: Depth): Depth => within([a, b]);
const less =
  (a: Depth, b: Depth): Depth =>
  p =>
    Math.min(a(p), -b(p));
const shared =
  (a: Depth, b: Depth): Depth =>
  p =>
    Math.min(a(p), b(p));
const layer = (low: number, high: number, flat: Depth): Depth => p => Math.min(p[2] - low, high - p[2], flat(p)); // biome-ignore format: one line
const disc =
  ([x, y]: Vec2, r: number): Depth =>
  p =>
    r - Math.hypot(p[0] - x, p[1] - y);
const rect = ([x, y]: Vec2, w: number, h: number, degrees = 0): Depth => {
  const [c, s] = [Math.cos(toRadians(degrees)), Math.sin(toRadians(degrees))];
  return p => {
    const [u, v] = [p[0] - x, p[1] - y];
    return Math.min(w / 2 - Math.abs(c * u + s * v), h / 2 - Math.abs(c * v - s * u));
  };
};

const SIZE: Vec2 = [50, 30];
const COPPER = 0.035;
const SIDES = ['top', 'bottom'] as const;

interface Board {
  record: object;
  bodies: Map<string, Depth>;
  t: number;
}

function randomBoard({ between, next, pick, whole }: Dice): Board {
  const t = pick([0.8, 1.6, 2]);
  const at = (): Vec2 => [between(3, 47), between(3, 27)];
  const holes = Array.from({ length: whole(0, 6) }, () => ({ at: at(), d: between(0.6, 1.6) }));
  const data: Record<string, unknown> = {
    thickness: t,
    outline: [[0, 0], [SIZE[0], 0], SIZE, [0, SIZE[1]]],
    holes: holes.map(({ at: [x, y], d }) => ({ x, y, d })),
  }; // biome-ignore format: points
  const drills = within(holes.map(hole => disc(hole.at, hole.d / 2)));
  const board = less(rect([SIZE[0] / 2, SIZE[1] / 2], ...SIZE), drills);
  const bodies = new Map([['p:board', layer(0, t, board)]]);
  const [copper, pads] = [{}, {}] as Record<string, object[]>[];
  for (const side of SIDES) {
    const lands = Array.from({ length: whole(1, 8) }, () => ({ at: at(), w: between(0.5, 4), h: between(0.5, 4), rot: pick([0, 0, 90, 45, 20]), round: next() < 0.4 })); // biome-ignore format: one line
    const rings = holes.map(hole => ({ at: hole.at, w: hole.d + between(1, 2), h: 0, rot: 0, round: true }));
    const all = [...lands, ...rings];
    const ways = Array.from({ length: whole(1, 12) }, () => ({ a: pick(all).at, b: next() < 0.6 ? pick(all).at : at(), w: between(0.2, 1) })); // biome-ignore format: one line
    pads[side] = all.map(({ at: [x, y], w, h, rot, round }) => ({ x, y, w, h: h || w, rot, ...(round && { shape: 'round' }) })); // biome-ignore format: one line
    copper[side] = ways;
    const flat = within([
      ...all.map(pad => (pad.round ? disc(pad.at, Math.max(pad.w, pad.h) / 2) : rect(pad.at, pad.w, pad.h, pad.rot))), // biome-ignore format: one line
      ...ways.map(
        ({ a, b, w }): Depth =>
          p =>
            w / 2 - segDist([p[0], p[1], 0], [...a, 0], [...b, 0]),
      ),
    ]);
    // A way may run over a hole that it does not end at.
    const isSure: Depth = p => (drills(p) > -0.02 ? 0 : flat(p));
    const low = side === 'top' ? t : -COPPER;
    bodies.set(`p:cu_${side}`, layer(low, low + COPPER, isSure));
  }
  return { record: { id: 'p', type: 'pcb3d', data: { ...data, copper, pads } }, bodies, t };
}

type Step = { name: string; records: object[]; now: Map<string, Depth> };

function randomStep(d: Dice, id: string, { bodies, t }: Board): Step {
  const { between, pick } = d;
  const [x, y, r] = [between(4, 46), between(4, 26), between(0.5, 4)];
  const each = (change: (depth: Depth) => Depth) => new Map([...bodies].map(([key, depth]) => [key, change(depth)])); // biome-ignore format: one line
  const steps: (() => Step)[] = [
    () => {
      const h = between(2, 8);
      const post = layer(-h, 0, disc([x, y], r));
      const board = bodies.get('p:board')!;
      const isOnBoard = [0, 1, 2, 3, 4, 5].some(i => board([x + 0.9 * r * Math.cos(i), y + 0.9 * r * Math.sin(i), 0.02]) > 0); // biome-ignore format: one line
      if (!isOnBoard) return { name: 'nothing', records: [], now: bodies };
      // Beside a case it would join that too.
      const joins = [...bodies.keys()].some(key => !key.startsWith('p:')) ? ['p:board'] : 'touching';
      const now = new Map(bodies).set('p:board', joined(board, post));
      return { name: 'post', records: [{ id, type: 'cylinder', radius: r, height: h, at: [x, y, -h], op: 'join', joins }], now }; // biome-ignore format: one line
    },
    () => {
      const drill = layer(-50, 50, disc([x, y], r));
      return { name: 'drill', records: [{ id, type: 'cylinder', radius: r, height: 100, at: [x, y, -50], op: 'cut' }], now: each(depth => less(depth, drill)) }; // biome-ignore format: one line
    },
    () => {
      const [w, h, op] = [between(2, 30), between(2, 20), pick(['cut', 'intersect'])];
      const tool = layer(-50, 50, rect([x, y], w, h));
      const record = { id, type: 'box', w, d: h, h: 100, at: [x, y, -50], op };
      if (op === 'cut') return { name: op, records: [record], now: each(depth => less(depth, tool)) };
      // What it does not meet stays as it is.
      const now = new Map(bodies).set('p:board', shared(bodies.get('p:board')!, tool));
      return { name: op, records: [{ ...record, targets: ['p:board'] }], now };
    },
    () => {
      const side = pick(SIDES);
      const now = new Map(bodies);
      now.delete(`p:cu_${side}`);
      now.set('p:board', joined(bodies.get('p:board')!, bodies.get(`p:cu_${side}`)!));
      return { name: 'joined with its copper', records: [{ id, type: 'combine', target: 'p:board', tool: `p:cu_${side}`, op: 'join' }], now }; // biome-ignore format: one line
    },
    () => {
      const block = layer(-3, t / 2, rect([25, 15], 56, 36));
      const tool = pick([...bodies.keys()]);
      const now = new Map(bodies).set(id, less(block, bodies.get(tool)!));
      const made = { id, type: 'box', w: 56, d: 36, h: 3 + t / 2, at: [25, 15, -3], op: 'new' };
      return { name: `case without ${tool}`, records: [made, { id: `${id}c`, type: 'combine', target: id, tool, op: 'cut', keepTool: true }], now }; // biome-ignore format: one line
    },
  ];
  return pick(bodies.has('p:cu_top') && bodies.has('p:cu_bottom') ? steps : steps.slice(0, 3))();
}

/** Of each body the points in the layers of the board, of its copper and below. */
function faults(d: Dice, records: object[], wanted: Map<string, Depth>, t: number): string[] {
  const { bodies, warnings } = regenerate(records as FeatureRecord[]);
  const told = Object.values(warnings).join();
  return [...wanted].flatMap(([key, depth]) => {
    const body = bodies.find(one => one.key === key);
    const skin = body && new Skin(trianglesOf(body.shape, 0.004, 0.2));
    const points = [t + COPPER / 2, t / 2, -COPPER / 2, -1, t + 1].flatMap(z =>
      Array.from({ length: 300 }, (): Vec3 => [d.between(-4, 54, 1e-4), d.between(-4, 34, 1e-4), z]),
    );
    const off = points.filter(p => Math.abs(depth(p)) > 0.012 && depth(p) > 0 !== (skin?.has(p) ?? false));
    return off.length && !(!body && told)
      ? `${key}: ${off.length}, such as ${off[0].map(v => v.toFixed(2))}`
      : [];
  });
}

test('boards keep their copper whatever is done to them', () => {
  const wrong: string[] = [];
  let right = 0;
  for (let seed = FIRST; seed < FIRST + BOARDS; seed++) {
    const d = dice(seed);
    const board = randomBoard(d);
    let records = [board.record];
    const judge = (name: string) => {
      const found = faults(dice(seed), records, board.bodies, board.t);
      if (found.length) wrong.push(`${seed} ${name}: ${found.join('; ')}`);
      else right++;
      return !found.length;
    };
    if (!judge('board')) continue;
    for (const id of ['a', 'b', 'c', 'd']) {
      const step = randomStep(d, id, board);
      const { errors } = regenerate([...records, ...step.records] as FeatureRecord[]);
      // Beside all that is left there is nothing to cut.
      if (Object.values(errors).some(text => text.includes('does not touch any body'))) continue;
      if (Object.keys(errors).length) wrong.push(`${seed} ${step.name}: ${Object.values(errors)}`);
      records = [...records, ...step.records];
      board.bodies = step.now;
      if (!judge(step.name)) break;
    }
  }
  console.info(right, wrong);
  expect(wrong).toEqual([]);
}, 36_000_000);
