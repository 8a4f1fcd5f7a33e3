// The lid of a gearbox as somebody draws it: several sizes are changed at once, there and back. Where each thing
// belongs follows from the sizes.
import { beforeAll, expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import { dist, type Vec3 } from '../../../base/vec';
import { bounds, volume } from '../occt';
import { loadKernel } from '../occt/node';
import type { FeatureRecord } from '../types';
import { findKept, fingerprintOf } from '.';
import { KeptDesign } from './kept-design.test-kit';
import { facesNear } from './near/near';

/** `LIDS=60 npm test -- random-lids` for a longer run. */
const LIDS = Number(process.env.LIDS) || 4;

beforeAll(loadKernel);

const FIRST = { w: 160, d: 110, h: 12, boss: 9, rib: 14, bore: 15, chamfer: 1.5, round: 14, groove: 2 };
type Sizes = typeof FIRST;
const RANGES: { [K in keyof Sizes]: [number, number] } = {
  w: [140, 220], d: [95, 160], h: [8, 20], boss: [4, 16], rib: [6, 20],
  bore: [10, 18], chamfer: [0.5, 2.5], round: [8, 16], groove: [1, 3],
}; // biome-ignore format: a table

const up: Vec3 = [0, 0, 1];
const rect = (id: string, a: number[], b: number[]) => ({ id, t: 'rect', a, b });
const sketch = (id: string, plane: unknown, ...entities: object[]) => ({
  ...{ id, type: 'sketch', plane, constraints: [] },
  entities,
});
const onFace = (o: Vec3, x: Vec3, n: Vec3) => ({ o, x, n, face: { p: o } });
const SCREWS = [[20, 20], [130, 20], [20, 85], [130, 85]]; // biome-ignore format: a list

/** What is given by its sizes alone; what was picked on faces goes with these. */
const sized = (s: Sizes): Record<string, object> => ({
  s: sketch('s', 'XY', rect('r', [0, 0], [s.w, s.d])),
  b: { distance: s.h },
  v: { radius: s.round },
  boss: { height: s.boss },
  bore: { diameter: 2 * s.bore },
  c: { distance: s.chamfer },
  rib: { distance: s.rib },
  seal: { distance: -s.groove },
});

function lid(s: Sizes): FeatureRecord[] {
  const fields = sized(s);
  const top = (x: number, y: number, z = s.h): Vec3 => [x, y, z];
  const corners = [[0, 0], [s.w, 0], [s.w, s.d], [0, s.d]]; // biome-ignore format: a list
  return [
    fields.s,
    { id: 'b', type: 'extrude', sketch: 's', op: 'new' },
    { id: 'v', type: 'fillet', edges: corners.map(([x, y]) => [x, y, s.h / 2]) },
    { id: 'boss', type: 'boss', p: top(75, 30), n: up, od: 16, hd: 5 },
    { id: 'bore', type: 'hole', points: [top(75, 60)], n: up, through: true },
    { id: 'c', type: 'chamfer', edges: [[s.w / 2, 0, s.h]] },
    { id: 'screws', type: 'hole', points: SCREWS.map(([x, y]) => top(x, y)), n: up, diameter: 6.6, through: true },
    sketch('ribs', onFace(top(40, 50), [1, 0, 0], up), rect('q', [-2, -20], [2, 20])),
    { id: 'rib', type: 'extrude', sketch: 'ribs', op: 'join' },
    sketch('ring', onFace([75, 10, 0], [1, 0, 0], [0, 0, -1]), { id: 'c', t: 'circle', c: [0, -50], r: 26 }, { id: 'd', t: 'circle', c: [0, -50], r: 23 }),
    { id: 'seal', type: 'extrude', sketch: 'ring', op: 'cut' },
    sketch('text', onFace([s.w, 45, 5], [0, 1, 0], [1, 0, 0]), { id: 'c', t: 'circle', c: [0, 0], r: 2 }),
    { id: 'mark', type: 'emboss', sketch: 'text', depth: 0.4 },
    { id: 'screw', type: 'fastener', ftype: 'washer', size: 'M6', length: 1, p: top(110, 70) },
    { id: 'shaft', type: 'component' },
    { id: 'rod', type: 'cylinder', radius: 8, height: 60, at: [0, 500, 0] },
    sketch('way', { o: [0, 500, 5], x: [1, 0, 0], n: up }, rect('k', [-2.5, 5], [2.5, 20])),
    { id: 'key', type: 'extrude', sketch: 'way', distance: 25, op: 'cut' },
    { id: 'j', type: 'joint', kind: 'rigid', comp2: 'shaft', origin1: top(75, 60), n1: up, origin2: [0, 500, 0], n2: [0, 0, -1] },
  ].map(f => ({ ...f, ...fields[(f as { id: string }).id] })) as FeatureRecord[]; // biome-ignore format: records
}

test('what is on the lid of a gearbox stays in its place when several of its sizes change at once', () => {
  const { between, pick } = dice(Number(process.env.SEED) || 7);
  const d = new KeptDesign(lid(FIRST));
  expect(d.said).toEqual({});
  const part = () => d.result.bodies.find(({ key }) => key === 'b')!.shape;
  const loads = (s: Sizes): Record<string, Vec3> => ({
    side: [s.w, 70, 4],
    front: [50, 0, 3],
    boss: [81, 30, s.h + s.boss],
    top: [100, 80, s.h],
    rib: [40, 45, s.h + s.rib],
    bottom: [120, 15, 0],
    floor: [75, 84.5, s.groove],
  });
  const kept = Object.entries(loads(FIRST)).map(([name, p]) => ({
    ...{ name, p },
    ref: fingerprintOf(part(), 'face', [...facesNear(part(), p, 1e-3)][0], p)!,
  }));
  const seen = (): Record<string, Vec3 | undefined> => {
    const of = (id: string) => d.features.find(f => f.id === id)!;
    const rod = d.result.bodies.find(({ comp }) => comp === 'shaft')!;
    const [low, high] = bounds(rod.shape);
    return {
      ...Object.fromEntries(kept.map(({ name, p, ref }) => [name, findKept(part(), 'face', p, ref)?.point])),
      onBoss: of('boss').p,
      ...Object.fromEntries(SCREWS.map((_, i) => [`screw ${i}`, of('screws').points[i]])),
      bore: of('bore').points[0],
      ribs: d.result.sketches.ribs.plane.o,
      text: d.result.sketches.text.plane.o,
      washer: d.result.bodies.find(({ key }) => key === 'screw')!.fastenerInfo!.o,
      shaft: [(low[0] + high[0]) / 2, (low[1] + high[1]) / 2, low[2]],
    };
  };
  const due = (s: Sizes): Record<string, Vec3> => ({
    ...loads(s),
    onBoss: [75, 30, s.h],
    ...Object.fromEntries(SCREWS.map(([x, y], i) => [`screw ${i}`, [x, y, s.h]])),
    bore: [75, 60, s.h],
    ribs: [40, 50, s.h],
    text: [s.w, 45, 5],
    washer: [110, 70, s.h],
    shaft: [75, 60, s.h],
  });
  const size = volume(part());
  const wrong: string[] = [];
  const check = (what: string, s: Sizes) => {
    const now = seen();
    for (const [name, p] of Object.entries(due(s)))
      if (!now[name] || dist(now[name], p) > 2e-3)
        wrong.push(`${what}: ${name} at ${now[name]}, not at ${p}`);
    if (Object.keys(d.said).length) wrong.push(`${what}: ${JSON.stringify(d.said)}`);
  };
  const build = (s: Sizes) => {
    for (const [id, fields] of Object.entries(sized(s)))
      Object.assign(d.features.find(f => f.id === id)!, fields);
    d.build();
  };
  check('at first', FIRST);
  for (let i = 0; i < LIDS && wrong.length < 20; i++) {
    const s = { ...FIRST };
    for (let k = 0; k < 3; k++) {
      const key = pick(Object.keys(RANGES) as (keyof Sizes)[]);
      s[key] = between(...RANGES[key]);
    }
    build(s);
    check(JSON.stringify(s), s);
    build(FIRST);
    check(`back from ${JSON.stringify(s)}`, FIRST);
    if (Math.abs(volume(part()) - size) > 1e-3) wrong.push(`another volume after ${JSON.stringify(s)}`);
  }
  expect(wrong).toEqual([]);
});
