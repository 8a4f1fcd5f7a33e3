// Random parts with rows of equal holes, bosses, steps and slots. Picks are made, sizes, places, counts and
// order are changed, features go and come back: each pick is on its own edge, or is said to be lost.
import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { feature } from '../features/registry';
import { circleOf, volume } from '../occt';
import { loadKernel } from '../occt/node';
import type { FeatureRecord } from '../types';
import { pickEdges } from '.';
import { KeptDesign } from './kept-design.test-kit';
import { edgeMid } from './near';

/** `PARTS=2000 npm test -- random-parts` for a longer run. */
const PARTS = Number(process.env.PARTS) || 12;

beforeAll(loadKernel);

const found = new Map<string, Vec3[]>();
feature('test pick', (f, bodies) => {
  const edges = bodies.flatMap(({ shape }) => pickEdges(f.edges, shape, true).chosen);
  found.set(
    f.id,
    edges.map(edge => circleOf(edge)?.o ?? edgeMid(edge)),
  );
});

function dice(seed: number) {
  let state = seed * 7919 + 13;
  const next = () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fff_ffff;
    return state / 0x7fff_ffff;
  };
  const between = (low: number, high: number) => Math.round((low + (high - low) * next()) * 100) / 100;
  return { next, between, whole: (low: number, high: number) => Math.floor(low + (high - low + 1) * next()) };
}
type Dice = ReturnType<typeof dice>;

/** All that a part is made from; the truth about each pick follows from it. */
interface Plan {
  size: Vec3;
  holes: { x0: number; pitch: number; n: number; y: number; r: number };
  bosses: { x0: number; pitch: number; n: number; y: number; r: number; h: number };
  step: { w: number; h: number };
  slot: { at: number; w: number };
  pattern: { n: number; pitch: number };
  gone: string[];
}

const row = ({ x0, pitch, n, y }: Plan['holes']) => Array.from({ length: n }, (_, i) => [x0 + i * pitch, y]);

function plan(d: Dice): Plan {
  const [holes, bosses] = [d.whole(3, 5), d.whole(2, 4)];
  return {
    size: [d.between(150, 220), d.between(90, 120), d.between(8, 25)],
    holes: { x0: d.between(-60, -50), pitch: d.between(14, 20), n: holes, y: d.between(-12, -6), r: 3 },
    bosses: {
      x0: d.between(-60, -50),
      pitch: d.between(18, 24),
      n: bosses,
      y: d.between(12, 18),
      r: 6,
      h: d.between(5, 15),
    },
    step: { w: d.between(10, 14), h: d.between(4, 20) },
    slot: { at: d.between(35, 45), w: d.between(4, 6) },
    pattern: { n: d.whole(2, 4), pitch: d.between(9, 12) },
    gone: [],
  };
}

const rectangle = (id: string, a: number[], b: number[]) => ({ id, t: 'rect', a, b });
const sketch = (id: string, entities: object[]) => ({
  id,
  type: 'sketch',
  plane: 'XY',
  entities,
  constraints: [],
});

function records({ size: [w, d, h], holes, bosses, step, slot, pattern, gone }: Plan): FeatureRecord[] {
  const all = [
    { id: 'b', type: 'box', w, d, h, at: [0, 0, 0] },
    sketch('sb', row(bosses).map((c, i) => ({ id: `c${i}`, t: 'circle', c, r: bosses.r }))),
    { id: 'e', type: 'extrude', sketch: 'sb', distance: h + bosses.h, op: 'join' },
    { id: 's', type: 'box', w: step.w, d, h: h + step.h, at: [(w - step.w) / 2, 0, 0], op: 'join' },
    { id: 'h', type: 'hole', points: row(holes).map(p => [...p, h]), n: [0, 0, 1], diameter: 2 * holes.r, through: true },
    { id: 'g', type: 'hole', points: [[-60, -28, h]], n: [0, 0, 1], diameter: 5, through: true },
    { id: 'p', type: 'pattern', feature: 'g', nx: pattern.n, dx: pattern.pitch, ny: 1, dy: 0 },
    sketch('ss', [rectangle('r', [slot.at, -d], [slot.at + slot.w, d])]),
    { id: 'k', type: 'extrude', sketch: 'ss', startOffset: h - 3, distance: 100, op: 'cut' },
  ]; // biome-ignore format: records
  return all.map(f => ({ ...f, suppressed: gone.includes(f.id) })) as FeatureRecord[];
}

/** Where each pick has to be, undefined when what it was on is not there. */
function truth(p: Plan, name: string): number[] | undefined {
  const [kind, i] = [name[0], Number(name.slice(1))];
  const [, , h] = p.size;
  const on = (id: string, at?: number[]) => (p.gone.includes(id) || !at ? undefined : at);
  if (kind === 'h') return on('h', i < p.holes.n ? [...row(p.holes)[i], h] : undefined);
  if (kind === 'u') return on('h', i < p.holes.n ? [...row(p.holes)[i], 0] : undefined);
  if (kind === 'e') return on('e', i < p.bosses.n ? [...row(p.bosses)[i], h + p.bosses.h] : undefined);
  if (kind === 'f') return on('e', i < p.bosses.n ? [...row(p.bosses)[i], h] : undefined);
  if (kind === 'g') return on('p', i < p.pattern.n ? [-60 + i * p.pattern.pitch, -28, h] : undefined);
  return on('s', [p.size[0] / 2 - p.step.w, 0, h + p.step.h]);
}

const WHERE: Record<string, (p: Plan, at: number[]) => number[]> = {
  h: (p, [x, y, z]) => [x - p.holes.r, y, z],
  u: (p, [x, y, z]) => [x - p.holes.r, y, z],
  e: (p, [x, y, z]) => [x - p.bosses.r, y, z],
  f: (p, [x, y, z]) => [x - p.bosses.r, y, z],
  g: (_, [x, y, z]) => [x - 2.5, y, z],
};

/** One change of many kinds at a time. */
function change(p: Plan, d: Dice): Plan {
  const next = structuredClone(p);
  const fresh = plan(d);
  const kind = d.whole(0, 9);
  if (kind === 0) next.size = fresh.size;
  else if (kind === 1) next.holes = { ...fresh.holes, n: p.holes.n };
  else if (kind === 2) next.holes.x0 += p.holes.pitch * (d.next() < 0.5 ? 1 : -0.6);
  else if (kind === 3) next.bosses = { ...fresh.bosses, n: p.bosses.n };
  else if (kind === 4) next.bosses.x0 += p.bosses.pitch;
  else if (kind === 5) next.pattern = fresh.pattern;
  else if (kind === 6) next.step = fresh.step;
  else if (kind === 7) next.slot = fresh.slot;
  else if (kind === 8) next.gone = [['h', 'e', 's', 'k', 'p', 'g'][d.whole(0, 5)]];
  else next.gone = [];
  return next;
}

test('every pick stays on its edge or is said to be lost, and changes taken back leave the part as it was', () => {
  const wrong: string[] = [];
  const needless: string[] = [];
  let [right, lost] = [0, 0];
  for (let seed = 1; seed <= PARTS; seed++) {
    const d = dice(seed);
    const first = plan(d);
    const names = [`h${d.whole(0, first.holes.n - 1)}`, `u${d.whole(0, first.holes.n - 1)}`, `e${d.whole(0, first.bosses.n - 1)}`,
      `f${d.whole(0, first.bosses.n - 1)}`, `g${d.whole(1, first.pattern.n - 1)}`, 's0']; // biome-ignore format: names
    const picks = names.map(name => {
      const at = truth(first, name)!;
      return { id: `pick ${name}`, type: 'test pick', edges: [WHERE[name[0]]?.(first, at) ?? at] };
    });
    const design = new KeptDesign([...records(first), ...picks] as FeatureRecord[]);
    const size = volume(design.result.bodies[0].shape);
    let now = first;
    const check = (what: string) => {
      for (const name of names) {
        const at = truth(now, name);
        const there = found.get(`pick ${name}`) ?? [];
        const ok = at && there.some(p => Math.hypot(...p.map((v, i) => v - at[i])) < 1e-3);
        if (ok) right++;
        else if (!there.length) at ? needless.push(`${seed} ${what} ${name}`) : lost++;
        else wrong.push(`${seed} ${what} ${name}: ${JSON.stringify([at, there])}`);
      }
    };
    const build = (what: string) => {
      const given = records(now);
      for (const [i, f] of design.features.entries()) {
        const { points, ...fields } = given[i] ?? {};
        Object.assign(f, fields);
        // Holes are moved as in the dialog: the one that was picked gets another place.
        if (
          points &&
          JSON.stringify(points.map((q: Vec3) => q.slice(0, 2))) !==
            JSON.stringify(f.points.map((q: Vec3) => q.slice(0, 2).map(v => Math.round(v * 1e6) / 1e6)))
        )
          f.points = points;
      }
      design.build();
      check(what);
    };
    build('at first');
    for (let i = 0, n = d.whole(1, 10); i < n; i++) {
      now = change(now, d);
      build(`change ${i}`);
    }
    now = first;
    build('back');
    expect(volume(design.result.bodies[0].shape)).toBeCloseTo(size, 5);
  }
  console.info({ right, lost, needless: needless.length, wrong: wrong.length }, needless.slice(0, 30));
  expect(wrong).toEqual([]);
  expect(needless.length / right).toBeLessThan(0.01);
}, 3_600_000);
